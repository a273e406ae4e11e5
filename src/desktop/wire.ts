/**
 * How calls and answers cross between the main process and a page: as JSON. An error thrown on one
 * side reaches the other with its message and its own fields (`code`, `status` …) unchanged.
 */
export type Answer = { ok: true; value?: unknown } | { ok: false; message: string; fields: Record<string, unknown> };

/** Arguments as a record, because in a list JSON turns what was left out into null. */
export interface PackedArguments {
  length: number;
  [position: number]: unknown;
}

export const packArguments = (args: unknown[]): PackedArguments => Object.assign({ length: args.length }, args);

export const unpackArguments = (packed: PackedArguments): unknown[] => Array.from(packed);

/** The answer's JSON text, whatever happens: a value that JSON cannot hold counts as an error. */
export async function answerText(work: () => unknown): Promise<string> {
  try {
    return JSON.stringify({ ok: true, value: await work() } satisfies Answer);
  } catch (error) {
    return errorText(error);
  }
}

/** Gives the value, or throws the error as the other side threw it. */
export function openAnswer(answer: Answer): unknown {
  if (answer.ok) return answer.value;
  throw Object.assign(new Error(answer.message), answer.fields);
}

function errorText(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  const fields = error instanceof Error ? { ...error } : {};
  try {
    return JSON.stringify({ ok: false, message, fields } satisfies Answer);
  } catch {
    return JSON.stringify({ ok: false, message, fields: {} } satisfies Answer);
  }
}
