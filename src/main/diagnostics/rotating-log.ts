import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { redactText } from './redaction.ts';

interface RotatingLog {
  filePath: string;
  /** Whole lines only: a secret split over two chunks would escape redaction. */
  write(chunk: unknown, label?: string): void;
}

/** A redacted log file with one backup; a problem with the file never reaches the caller. */
export function createRotatingLog(filePath: string, { maxBytes = 512 * 1024 } = {}): RotatingLog {
  let size: number | null = null;

  const append = (entry: string) => {
    const bytes = Buffer.byteLength(entry);
    size ??= prepare(filePath);
    if (size > 0 && size + bytes > maxBytes) {
      renameSync(filePath, `${filePath}.1`);
      size = 0;
    }
    appendFileSync(filePath, entry);
    size += bytes;
  };

  return {
    filePath,
    write: (chunk, label = '') => {
      const text = redactText(chunk instanceof Uint8Array ? Buffer.from(chunk).toString('utf8') : chunk).trimEnd();
      if (!text) return;
      const prefix = `${new Date().toISOString()} ${label}`;
      try {
        append(
          `${text
            .split(/\r?\n/)
            .map((line) => `${prefix}${line}\n`)
            .join('')}`,
        );
      } catch {
        // The entry is lost; logging must never break what it reports on.
      }
    },
  };
}

/** Hands complete lines on, however the stream was cut; `end` hands on what is left. */
export function createLineCollector(onLine: (line: string) => void): { write(chunk: string): void; end(): void } {
  let rest = '';
  return {
    write: (chunk) => {
      const lines = (rest + chunk).split('\n');
      rest = lines.pop() ?? '';
      lines.forEach(onLine);
    },
    end: () => {
      if (rest) onLine(rest);
      rest = '';
    },
  };
}

function prepare(filePath: string): number {
  mkdirSync(dirname(filePath), { recursive: true });
  return statSync(filePath, { throwIfNoEntry: false })?.size ?? 0;
}
