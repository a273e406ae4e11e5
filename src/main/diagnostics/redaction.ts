const REDACTED = '[redacted]';
const secretField = /password|passwd|secret|token|authorization|apikey|api-key|api_key|cookie|credential|username/i;

/** What may hold a credential in a text, and what is left of it. */
const textRules: [RegExp, string][] = [
  [/\b(Bearer|Basic)\s+[A-Za-z0-9._~+/=-]{8,}/gi, `$1 ${REDACTED}`],
  [/\bsk-[A-Za-z0-9_-]{16,}/g, REDACTED],
  [/\beyJ[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}\b/g, REDACTED],
  [
    /(^|[?&;]|\b)(token|access_token|refresh_token|id_token|apikey|api_key|api-key|password|passwd|secret|signature|sig|key)=[^&\s"'<>]+/gi,
    `$1$2=${REDACTED}`,
  ],
];
/** The user's name may be an e-mail address, as many agencies' accounts have it. */
const addressCredentials = /([a-z][a-z0-9+.-]{0,40}:\/\/)[^/\s:]+:[^@\s/]+@/gi;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it removes.
const CONTROL_SIGNS = /[\0-\x08\v\f\x0e-\x1f\x7f-\x9f]|\r(?!\n|$)/g;

/** The text without credentials; file names and paths stay. */
export function redactText(text: unknown): string {
  let redacted = String(text);
  for (const [rule, replacement] of textRules) redacted = redacted.replace(rule, replacement);
  // On long text without a blank this rule is slow, so it runs only where an address is.
  // File names can hold signs that change what a terminal shows, or type into it.
  redacted = redacted.replace(CONTROL_SIGNS, '\u{fffd}');
  return redacted.includes('://') ? redacted.replace(addressCredentials, `$1${REDACTED}:${REDACTED}@`) : redacted;
}

/** A copy of a log value without credentials; `key` is the name of the field it stands in. */
export function redactValue(value: unknown, key = ''): unknown {
  return redactWithin(value, key, new Set());
}

export const redactDetails = (details: Record<string, unknown>): Record<string, unknown> =>
  redactFields(details, new Set([details]));

function redactWithin(value: unknown, key: string, seen: Set<object>): unknown {
  if (secretField.test(key)) return REDACTED;
  if (typeof value === 'string') return redactText(value);
  if (value instanceof Error) return redactError(value);
  if (typeof value !== 'object' || value === null) return value;
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return value;
  if (seen.has(value)) return '[circular]';
  seen.add(value);
  if (Array.isArray(value)) return value.map((item) => redactWithin(item, '', seen));
  return redactFields(value, seen);
}

const redactFields = (record: object, seen: Set<object>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(record).map(([name, field]) => [name, redactWithin(field, name, seen)]));

function redactError(error: Error): Error {
  const redacted = new Error(redactText(error.message));
  redacted.name = error.name;
  if (error.stack) redacted.stack = redactText(error.stack);
  if ('code' in error && error.code !== undefined) Object.assign(redacted, { code: error.code });
  return redacted;
}

const marker = Symbol.for('ferlane.redacted');
const methods = ['log', 'info', 'warn', 'error', 'debug'] as const;
type LogConsole = Pick<Console, (typeof methods)[number]>;

/** From now on every line of this console is redacted. */
export function installConsoleRedaction(target: LogConsole = console): LogConsole {
  if (marker in target) return target;
  for (const method of methods) {
    const write = target[method].bind(target);
    target[method] = (...args: unknown[]) => write(...args.map((value) => redactValue(value)));
  }
  Object.defineProperty(target, marker, { value: true, enumerable: false });
  return target;
}
