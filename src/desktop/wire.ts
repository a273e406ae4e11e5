import { errorText } from '../shared/values.ts';
import { type ListPart, takeLongLists } from './long-lists.ts';

/**
 * How calls and answers cross between the main process and a page: as JSON text. An error thrown on
 * one side reaches the other with its message and its own fields (`code`, `status` …) unchanged.
 */
export type Answer = { ok: true; value?: unknown } | { ok: false; message: string; fields: Record<string, unknown> };

/** Arguments as a record, because in a list JSON turns what was left out into null. */
interface PackedArguments {
  length: number;
  [position: number]: unknown;
}

/** What a page sends. */
export type PageMessage =
  | { kind: 'request'; id: number; name: string; args: PackedArguments }
  | { kind: 'notice'; name: string; args: PackedArguments }
  | { kind: 'window'; event: WindowNotice };

/** What the page's window tells the shell about itself. */
export type WindowNotice =
  | { type: 'started' | 'focus' | 'blur' | 'shown' | 'hidden' | 'key' }
  | { type: 'fullscreen'; on: boolean }
  | { type: 'resized'; width: number; height: number }
  | { type: 'open'; url: string }
  | { type: 'menu'; menu: number; entry: number };

/** What a page is sent. */
export type ShellMessage =
  | ListPart
  | { kind: 'answer'; id: number; answer: Answer }
  | { kind: 'notice'; name: string; args: PackedArguments }
  | { kind: 'menu'; menu: PageMenu[] }
  | { kind: 'veil' | 'curtain'; on: boolean };

/** The application menu as the page draws it; the main process knows what the entries do. */
export interface PageMenu {
  label: string;
  /** Null is a line between entries. The shortcuts of editing entries are left to the text field. */
  entries: ({ label: string; accelerator: string; isEditing: boolean } | null)[];
}

/** Longer messages travel in slices: the page stays usable, and they arrive in a third of the time. */
const sliceLength = 256 * 1024;

export const packArguments = (args: unknown[]): PackedArguments => Object.assign({ length: args.length }, args);

export const unpackArguments = (packed: PackedArguments): unknown[] => Array.from(packed);

/**
 * The texts of an answer, whatever happens: a value that JSON cannot hold counts as an error. Each part of a long
 * list is written only when its turn has come: all at once they would hold up the main process.
 */
export async function answerTexts(id: number, work: () => unknown): Promise<Iterable<string>> {
  try {
    const { rest, parts } = takeLongLists(id, await work());
    return withParts(id, parts, answerText(id, { ok: true, value: rest }));
  } catch (error) {
    return [failureText(id, error)];
  }
}

function* withParts(id: number, parts: readonly ListPart[], answer: string): Generator<string> {
  try {
    for (const part of parts) yield JSON.stringify(part);
    yield answer;
  } catch (error) {
    yield failureText(id, error);
  }
}

const answerText = (id: number, answer: Answer): string =>
  JSON.stringify({ kind: 'answer', id, answer } satisfies ShellMessage);

function failureText(id: number, error: unknown): string {
  const failure = { ok: false, message: errorText(error) } as const;
  try {
    return answerText(id, { ...failure, fields: error instanceof Error ? { ...error } : {} });
  } catch {
    return answerText(id, { ...failure, fields: {} });
  }
}

/** Gives the value, or throws the error as the other side threw it. */
export function openAnswer(answer: Answer): unknown {
  if (answer.ok) return answer.value;
  throw Object.assign(new Error(answer.message), answer.fields);
}

/** Cuts a message; no cut goes through a character that takes two places. */
export function* slices(text: string, length = sliceLength): Generator<{ text: string; isLast: boolean }> {
  let from = 0;
  do {
    let to = from + length;
    if (to < text.length && isHighSurrogate(text.charCodeAt(to - 1))) to--;
    yield { text: text.slice(from, to), isLast: to >= text.length };
    from = to;
  } while (from < text.length);
}

/** Joins slices that arrive in order; answers the message once it is whole. */
export function createJoiner(): (text: string, isLast: boolean) => string | null {
  let parts: string[] = [];
  return (text, isLast) => {
    parts.push(text);
    if (!isLast) return null;
    const whole = parts.join('');
    parts = [];
    return whole;
  };
}

const isHighSurrogate = (code: number) => code >= 0xd800 && code <= 0xdbff;
