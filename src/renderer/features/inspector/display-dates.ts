/** The day in the short form of the user's language; empty without a date. */
export const formatShortDate = dayFormat();
export const formatMediumDate = dayFormat({ dateStyle: 'medium' });

/** Making a format takes longer than using it a thousand times, and that longer than knowing the last day's text. */
function dayFormat(options?: Intl.DateTimeFormatOptions): (value: unknown) => string {
  const formatter = new Intl.DateTimeFormat(undefined, options);
  let last = { day: Number.NaN, text: '' };
  return (value) => {
    const day = new Date(String(value || '')).setHours(0, 0, 0, 0);
    if (Number.isNaN(day)) return '';
    if (day !== last.day) last = { day, text: formatter.format(day) };
    return last.text;
  };
}
