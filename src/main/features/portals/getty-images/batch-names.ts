/** One series of batches for each day and kind: 07-03-2025, then 07-03-2025 Batch 2, and so on. */

/** Today by the local clock, as the batches are called. */
export function localDate(now = new Date()): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return [twoDigits(now.getDate()), twoDigits(now.getMonth() + 1), now.getFullYear()].join('-');
}

export const batchName = (date: string, number: number): string => (number === 1 ? date : `${date} Batch ${number}`);

/** A batch's place in the series of a date; null for any other name. */
export function batchNumberForDate(name: string, date: string): number | null {
  const reversed = date.split('-').reverse().join('-');
  const [, found, number] = /^(\d{2,4}-\d\d-\d{2,4})(?: batch ([1-9]\d*))?$/i.exec(name.trim()) ?? [];
  if (found !== date && found !== reversed) return null;
  if (!number) return 1;
  return number === '1' ? null : Number(number);
}
