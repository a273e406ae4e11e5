export interface UploadRowStatus {
  filename: string;
  state: 'uploaded' | 'failed' | 'busy' | 'missing';
  /** The line that tells the problem, or what stands before the name of a file on its way. */
  detail: string;
}

type Row = Omit<UploadRowStatus, 'filename'>;

/** The site's own refusals, and what failures are commonly called. */
const problem = new RegExp(
  [
    'not accepted|duplicate|export a copy|trim it|longer clip|exactly one video track|must use an mp4',
    'refused|rejected|failed|error|invalid|unsupported|cannot|can.?t',
    '\\btoo (?:large|big|small|short|long)',
  ].join('|'),
  'i',
);
const isSizeOrButton = (line: string) => /^[\d×↑]/.test(line);

/**
 * Reads the site's list of uploads out of the page's visible text. Rows that the page already showed before it got
 * the files (`earlierText`) say nothing of them.
 */
export function readUploadStatuses(text: string, filenames: string[], earlierText = ''): UploadRowStatus[] {
  const lines = linesOf(text);
  const earlierLines = linesOf(earlierText);
  const rows = new Map<string, Row[]>();
  for (const name of new Set(filenames)) rows.set(name, without(rowsOf(lines, name), rowsOf(earlierLines, name)));
  return filenames.map((filename) => {
    const row = rows.get(filename)?.shift();
    return { filename, ...(row ?? { state: 'missing', detail: '' }) };
  });
}

const linesOf = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

const rowsOf = (lines: string[], name: string): Row[] =>
  lines.flatMap((line, index) => (line === name ? [readRow(lines, index)] : []));

/** A row is a status line, the kind of media, the name, the size and a button. */
function readRow(lines: string[], index: number): Row {
  const before = lines.slice(Math.max(0, index - 3), index);
  const after = lines.slice(index + 1, index + 3).filter((line) => !isSizeOrButton(line));
  if (before.some((line) => line.toLowerCase() === 'uploaded')) return { state: 'uploaded', detail: '' };
  const detail = [...before, ...after].find((line) => problem.test(line));
  return detail ? { state: 'failed', detail } : { state: 'busy', detail: before.join(' ') };
}

/** An earlier row that looks different by now takes a confirmed one with it: better none too many. */
function without(rows: Row[], earlier: Row[]): Row[] {
  const left = [...rows];
  for (const { state, detail } of earlier) {
    const same = left.findIndex((row) => row.state === state && row.detail === detail);
    const confirmed = left.findIndex((row) => row.state === 'uploaded');
    left.splice(same >= 0 ? same : Math.max(0, confirmed), 1);
  }
  return left;
}
