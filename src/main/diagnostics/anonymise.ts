import { literal } from '../../shared/translation/rule.ts';

const droppedField =
  /password|secret|token|authorization|user|credential|filename|remoteName|temporaryName|path|directory|host|url|email|jobId|fingerprint/i;
const mediaEnding = /\.(jpe?g|png|tiff?|eps|ai|svg|mp4|mov|m4v|zip|part)\b/i;

// The lengths are those that addresses and file names can have: without them long text takes seconds.
const rules: { where?: RegExp; what: RegExp; replacement: string }[] = [
  { where: /@/, what: /\b[\w.+-]{1,64}@[\w.-]{1,255}\.[A-Za-z]{2,}\b/g, replacement: '[email]' },
  { where: /:\/\//, what: /https?:\/\/[^\s"'<>]+/gi, replacement: '[url]' },
  // A blank belongs to a Windows path while another backslash follows on the same line.
  { what: /\b[A-Za-z]:\\(?:[^\s"'<>:]|[^\S\n]+(?=[^"'<>:\n]*\\))*/g, replacement: '[path]' },
  { what: /\/(?:Users|home|Volumes|var|private|tmp|mnt|media)\/[^:"'<>\n]*/g, replacement: '[path]' },
  { what: /\b\d{1,3}(?:\.\d{1,3}){3}\b/g, replacement: '[address]' },
  { what: /(?<![\w:])(?=[\da-f:]*::|(?:[\da-f]+:){7})[\da-f:]+/gi, replacement: '[address]' },
  {
    where: mediaEnding,
    // A name begins with a letter of any alphabet, which \b does not know.
    what: /(?<![\p{L}\p{N}_])[\p{L}\p{N}_][^\s"'<>/\\:]{0,254}\.(?:jpe?g|png|tiff?|eps|ai|svg|mp4|mov|m4v|zip|part)\b/giu,
    replacement: '[asset]',
  },
  // Servers call themselves by other names than the one under which they were found.
  { what: /(?<![\w.-])(?:[a-z\d*][a-z\d-]{0,62}\.){2,8}[a-z]{2,}(?![\w-])/gi, replacement: '[address]' },
];

/** What a text must not tell. */
interface Hidden {
  filename: string;
  /** What agencies' logins consist of: a server's answer can repeat it. */
  logins?: Iterable<string>;
}

/** The details of an upload event without names, addresses, paths and accounts. */
export function anonymiseDetails(details: Record<string, unknown>, hidden: Hidden): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(details)
      .filter(([name]) => !droppedField.test(name))
      .map(([name, value]) => [name, anonymise(value, hidden)]),
  );
}

function anonymise(value: unknown, hidden: Hidden): unknown {
  if (typeof value === 'string') return anonymiseText(value, hidden);
  if (Array.isArray(value)) return value.map((item) => anonymise(item, hidden));
  if (typeof value === 'object' && value !== null) return anonymiseDetails({ ...value }, hidden);
  return value;
}

function anonymiseText(text: string, { filename, logins = [] }: Hidden): string {
  let result = filename ? text.replaceAll(filename, '[asset]') : text;
  // The longest first: one can be a part of another.
  for (const secret of [...logins].sort((a, b) => b.length - a.length)) {
    result = result.replace(new RegExp(`(?<![\\p{L}\\p{N}])${literal(secret)}(?![\\p{L}\\p{N}])`, 'giu'), '[login]');
  }
  for (const { where, what, replacement } of rules) {
    // The rules are slow on long text without blanks: they run only where their sign occurs.
    if (!where || where.test(result)) result = result.replace(what, replacement);
  }
  return result;
}
