/**
 * The tags of one file as ExifTool names them, without groups. Every value is a text or a list of texts:
 * a title "1.50" stays "1.50".
 */
export type TagRecord = Record<string, unknown>;

/** Makes ExifTool quote every value; versions before 12.88 ignore it, for them `parseTagRecords` does it. */
export const QUOTED_VALUES = ['-api', 'StructFormat=JSONQ'];

/** Reads ExifTool's JSON output, a list with one record for each file. */
export function parseTagRecords(json: string): TagRecord[] {
  const records: unknown = JSON.parse(json.replace(TEXT_OR_BARE_VALUE, quoted));
  if (!Array.isArray(records)) throw new Error('ExifTool gave no list of records.');
  return records;
}

const TEXT_OR_BARE_VALUE = /"(?:[^"\\]|\\.)*"|[^\s"[\]{}:,]+/g;

function quoted(token: string): string {
  return token.startsWith('"') ? token : `"${token}"`;
}
