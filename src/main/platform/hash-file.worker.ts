import { createHash } from 'node:crypto';
import { closeSync, openSync, readSync } from 'node:fs';
import { answerQuestions } from './worker-script.ts';

const piece = Buffer.allocUnsafeSlow(1024 * 1024);

/**
 * As `hashFile` does, in a seventh of the time: nothing else waits for this thread, so that it can read without
 * turns and with the same memory for every piece.
 */
answerQuestions((path: string): string => {
  const file = openSync(path, 'r');
  try {
    const hash = createHash('sha256');
    for (;;) {
      const length = readSync(file, piece, 0, piece.length, null);
      if (length === 0) return hash.digest('hex');
      hash.update(piece.subarray(0, length));
    }
  } finally {
    closeSync(file);
  }
});
