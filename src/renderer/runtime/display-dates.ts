/** A day in the short form of the user's language; empty without a date. */
export const formatShortDate = dayFormat();
export const formatMediumDate = dayFormat({ dateStyle: 'medium' });
/** The form of the list view, with the month's name. */
export const formatListDate = dayFormat({ year: 'numeric', month: 'short', day: 'numeric' });

/** Making a format takes longer than using it a thousand times, and that longer than knowing the last day's text. */
function dayFormat(options?: Intl.DateTimeFormatOptions): (value: unknown) => string {
  const formatter = new Intl.DateTimeFormat(undefined, options);
  let last = { day: Number.NaN, text: '' };
  return (value) => {
    const day = dayOf(String(value || ''));
    if (Number.isNaN(day)) return '';
    if (day !== last.day) last = { day, text: formatter.format(day) };
    return last.text;
  };
}

/** A date written without a Z is taken as it stands: the day where the picture was taken. */
function dayOf(text: string): number {
  const instant = new Date(text).setHours(0, 0, 0, 0);
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)(?!.*Z$)/i.exec(text) ?? [];
  return year && !Number.isNaN(instant) ? new Date(Number(year), Number(month) - 1, Number(day)).getTime() : instant;
}

const dateAndTime = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

/** A moment with its day and minute; empty without one. */
export function formatDateAndTime(value: string | null | undefined): string {
  const time = Date.parse(value ?? '');
  return Number.isNaN(time) ? '' : dateAndTime.format(time);
}
