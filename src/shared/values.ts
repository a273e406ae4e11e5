/** What can be told of a value that came from outside: a file, a page, a server, a `catch`. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The code by which a failure can be told, for example "ENOENT"; empty when it has none. */
export function errorCode(error: unknown): string {
  const code = error instanceof Error && 'code' in error ? error.code : '';
  return typeof code === 'string' ? code : '';
}
