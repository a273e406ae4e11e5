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
  {
    where: mediaEnding,
    // A name begins with a letter of any alphabet, which \b does not know.
    what: /(?<![\p{L}\p{N}_])[\p{L}\p{N}_][^\s"'<>/\\:]{0,254}\.(?:jpe?g|png|tiff?|eps|ai|svg|mp4|mov|m4v|zip|part)\b/giu,
    replacement: '[asset]',
  },
];

/** The details of an upload event without names, addresses, paths and accounts. */
export function anonymiseDetails(details: Record<string, unknown>, filename: string): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(details)
      .filter(([name]) => !droppedField.test(name))
      .map(([name, value]) => [name, anonymise(value, filename)]),
  );
}

function anonymise(value: unknown, filename: string): unknown {
  if (typeof value === 'string') return anonymiseText(value, filename);
  if (Array.isArray(value)) return value.map((item) => anonymise(item, filename));
  if (typeof value === 'object' && value !== null) return anonymiseDetails({ ...value }, filename);
  return value;
}

function anonymiseText(text: string, filename: string): string {
  let result = filename ? text.replaceAll(filename, '[asset]') : text;
  for (const { where, what, replacement } of rules) {
    // The rules are slow on long text without blanks: they run only where their sign occurs.
    if (!where || where.test(result)) result = result.replace(what, replacement);
  }
  return result;
}
