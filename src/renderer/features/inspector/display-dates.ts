/** Making a format takes longer than formatting a thousand dates. */
const shortDate = new Intl.DateTimeFormat();
const mediumDate = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' });

/** The day in the short form of the user's language; empty without a date. */
export function formatShortDate(value: unknown): string {
  return format(shortDate, value);
}

export function formatMediumDate(value: unknown): string {
  return format(mediumDate, value);
}

function format(formatter: Intl.DateTimeFormat, value: unknown): string {
  const date = new Date(String(value || ''));
  return Number.isNaN(date.getTime()) ? '' : formatter.format(date);
}
