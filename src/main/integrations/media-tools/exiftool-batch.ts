import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { basename } from 'node:path';
import { startProgram } from '../../platform/start-program.ts';
import { noteEndless } from './endless-files.ts';
import { exiftoolCommand } from './exiftool-program.ts';
import { parseTagRecords, QUOTED_VALUES, type TagRecord } from './exiftool-records.ts';
import { canBeNamed, inOneLine, withLineBreaks } from './line-breaks.ts';
import { reportMissingProgram } from './missing-program.ts';
import { withLimits } from './program-limits.ts';

/** The exit statuses of a script that is missing, and of one whose interpreter is. */
const NOT_STARTED = new Set([126, 127]);
/** Ordinary files take milliseconds. After this time the rest of the batch is read without waiting for this one. */
const PATIENCE_MS = 1000;
/** A file on a disk that has to wake up takes seconds; a damaged one can take hours. */
const FILE_LIMIT_MS = 20_000;
const START_LIMIT_MS = 60_000;
/** A batch of ordinary files needs half a second. */
const LIMITS = { memoryMegabytes: 1000, processorSeconds: 3 };
const KEPT_MESSAGES = 8192;

/** ExifTool tells with each file that it begins which one it is: "======== /a.jpg [3/24]". */
const PROGRESS = /^======== .*? \[(\d+)\/\d+\]$/gms;

/**
 * Reads the named tags of several files, given by their absolute paths. Null when ExifTool cannot run. Of a file that
 * takes too much work or memory the answer names no tag. One that cannot be read, or not in time, is missing.
 */
export async function readTagsOfMany(
  files: string[],
  tags: readonly string[],
  options: readonly string[] = [],
): Promise<TagRecord[] | null> {
  // Windows would pass names as arguments in an old character set; from the input they are read as UTF-8.
  const read = [...options, ...tags.map((tag) => `-${tag}`), '-Error'];
  const args = ['-json', '-progress', ...QUOTED_VALUES, ...read, '-charset', 'filename=utf8', '-@', '-'];
  const command = await exiftoolCommand(args).catch(() => null);
  const records = command && (await readAll(...command, files.filter(canBeNamed)));
  if (records) return records;
  reportMissingProgram('ExifTool, or Perl that it needs,', 'files cannot take words, and only photos tell theirs.');
  return null;
}

/** Null when the program could not be started. */
async function readAll(
  program: string,
  args: readonly string[],
  files: readonly string[],
): Promise<TagRecord[] | null> {
  if (files.length === 0) return [];
  const env = { ...process.env, LC_ALL: 'C', LANG: 'C' };
  const settings = { env, windowsHide: true, isBound: true };
  const child = await startProgram(...withLimits(program, args, LIMITS), settings).catch(() => null);
  if (!child) return null;
  let rest: Promise<TagRecord[] | null> | undefined;
  const records = await readOnce(child, files, (from) => {
    rest = readAll(program, args, files.slice(from));
  });
  return records && [...records, ...((await rest) ?? [])];
}

/**
 * One run over the files. When one of them holds it up or ends it, `leave` is told once from which place on the
 * files are to be read elsewhere.
 */
function readOnce(
  child: ChildProcessWithoutNullStreams,
  files: readonly string[],
  leave: (from: number) => void,
): Promise<TagRecord[] | null> {
  return new Promise((resolve, reject) => {
    const output: Buffer[] = [];
    let messages = '';
    /** The file that is being read. */
    let place = -1;
    let hasLeft = false;
    const leaveFrom = (from: number) => {
      if (!hasLeft) leave(from);
      hasLeft = true;
    };
    const end = () => child.kill('SIGKILL');
    let timer = setTimeout(end, START_LIMIT_MS);
    const begin = (next: number) => {
      place = next;
      clearTimeout(timer);
      if (hasLeft) end();
      else
        timer = setTimeout(() => {
          leaveFrom(place + 1);
          timer = setTimeout(end, FILE_LIMIT_MS);
        }, PATIENCE_MS);
    };
    child.stdout.on('data', (chunk: Buffer) => output.push(chunk));
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      messages = (messages + text).slice(-KEPT_MESSAGES);
      const begun = [...messages.matchAll(PROGRESS)].map(([, number]) => Number(number) - 1);
      const latest = Math.max(place, ...begun);
      if (latest > place) begin(latest);
    });
    child.on('close', (code) => {
      clearTimeout(timer);
      if (code !== null && NOT_STARTED.has(code)) return resolve(null);
      try {
        const json = Buffer.concat(output).toString('utf8');
        const records = finishedRecords(json);
        const file = files[place];
        const isCut = file && !json.trimEnd().endsWith(']') && !child.killed;
        // What those before it took counts too: as the first of another run it shows whether it is to blame.
        if (isCut && place > 0 && !hasLeft) leaveFrom(place);
        else if (isCut) records.push(withoutTags(file));
        if (isCut) leaveFrom(place + 1);
        resolve(records);
      } catch (error) {
        reject(error);
      }
    });
    child.stdin.end(withLineBreaks(files.map(inOneLine).join('\n')));
  });
}

function withoutTags(file: string): TagRecord {
  noteEndless(file);
  console.warn(`ExifTool gave up reading ${basename(file)}: it would take too much work or memory.`);
  return { SourceFile: file };
}

/** The records of an output that may have been cut off: each is written whole when its file is done. */
function finishedRecords(json: string): TagRecord[] {
  const end = json.lastIndexOf('\n}');
  const records = end < 0 ? [] : parseTagRecords(`${json.slice(0, end + 2)}]`);
  return records.filter((record) => !('Error' in record));
}
