/** What became of CSV files that the user wanted to save; `Count` names the number of files. */
export type CsvSaveResult<Count extends string> =
  | ({ ok: true; filePath: string /** Several files are saved as one archive. */; zipped: boolean } & Record<
      Count,
      number
    >)
  | { ok: false; canceled: true }
  | { ok: false; canceled?: never; error: string };
