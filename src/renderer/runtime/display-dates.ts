/** Days and moments as people write them in the page's language. */

/** A day in the numbers of the user's language, the day before the month; empty without a date. */
export const formatShortDate = dayFormat(undefined, numbersLocale);
export const formatMediumDate = dayFormat({ dateStyle: 'medium' });
/** The form of the list view, with the month's name. */
export const formatListDate = dayFormat({ year: 'numeric', month: 'short', day: 'numeric' });

/** Of a language that the user's system has in a form of its own, that form: British English, Swiss German. */
function locale(): string {
  const language = document.documentElement.lang || 'en';
  const { languages } = navigator;
  // Asked for each date of each selected asset.
  if (language !== chosen.language || languages !== chosen.languages) {
    const own = languages.find((name) => name.split('-')[0] === language);
    chosen = { language, languages, locale: own ?? language };
  }
  return chosen.locale;
}

/** Nothing in "5/1/2024" tells which number is the month, so English has one order on every computer. */
function numbersLocale(): string {
  const own = locale();
  return /^en\b/.test(own) ? 'en-GB' : own;
}

let chosen: { language: string; languages: readonly string[]; locale: string } = {
  language: '',
  languages: [],
  locale: '',
};

/** Making a format takes longer than using it a thousand times. */
function formatOf(options?: Intl.DateTimeFormatOptions, localeOf = locale): () => Intl.DateTimeFormat {
  let known = { locale: '', format: new Intl.DateTimeFormat() };
  return () => {
    const current = localeOf();
    if (current !== known.locale) known = { locale: current, format: new Intl.DateTimeFormat(current, options) };
    return known.format;
  };
}

interface WrittenDay {
  day: number;
  format: Intl.DateTimeFormat | null;
  text: string;
}

/** And that takes longer than knowing the last day's text. */
function dayFormat(options?: Intl.DateTimeFormatOptions, localeOf = locale): (value: unknown) => string {
  const formatNow = formatOf(options, localeOf);
  let last: WrittenDay = { day: Number.NaN, format: null, text: '' };
  return (value) => {
    const written = String(value || '');
    const format = formatNow();
    if (format === last.format && isMomentOf(last.day, written)) return last.text;
    const day = dayOf(written);
    if (Number.isNaN(day)) return '';
    if (day !== last.day || format !== last.format) last = { day, format, text: format.format(day) };
    return last.text;
  };
}

/** The shortest day has 23 hours; what is outside is looked at closely. */
const SURE_DAY_MS = 23 * 3_600_000;

/** Looking up a time's day in the calendar is slow for thousands of files, most of which were made on the same. */
function isMomentOf(day: number, text: string): boolean {
  const since = text.endsWith('Z') ? Date.parse(text) - day : Number.NaN;
  return since >= 0 && since < SURE_DAY_MS;
}

/** A date written without a Z is taken as it stands: the day where the picture was taken. */
function dayOf(text: string): number {
  const instant = new Date(text).setHours(0, 0, 0, 0);
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)(?!.*Z$)/i.exec(text) ?? [];
  return year && !Number.isNaN(instant) ? new Date(Number(year), Number(month) - 1, Number(day)).getTime() : instant;
}

const dateAndTime = formatOf({ dateStyle: 'medium', timeStyle: 'short' });

/** A moment with its day and minute; empty without one. */
export function formatDateAndTime(value: string | null | undefined): string {
  const time = Date.parse(value ?? '');
  return Number.isNaN(time) ? '' : dateAndTime().format(time);
}
