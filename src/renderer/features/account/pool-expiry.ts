const ZONE = /(?:z|[+-]\d\d:?\d\d)$/i;

/** The day of a date and time, in the page's language and in UTC; empty when it cannot be read. */
export function utcDay(moment: string, language: string): string {
  const text = moment.trim().replace(' ', 'T');
  const time = Date.parse(ZONE.test(text) ? text : `${text}Z`);
  if (Number.isNaN(time)) return '';
  const parts = { year: 'numeric', month: 'short', day: 'numeric' } as const;
  return new Intl.DateTimeFormat(language, { ...parts, timeZone: 'UTC' }).format(time);
}
