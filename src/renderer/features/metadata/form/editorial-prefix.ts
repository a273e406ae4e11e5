import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { textOf, trimmedText } from '../../../../shared/rules/text.ts';
import { captureDate } from '../../../runtime/asset-facts.ts';
import type { MetadataPatch } from '../types.ts';

/** The caption that an editorial title carries in front: "14-07-2023 - Lyon, France: ". */
export function editorialPrefix(asset: AssetRecord, location: unknown): string {
  const date = editorialDate(asset);
  const place = trimmedText(location);
  return date && place ? `${date} - ${place}: ` : '';
}

/** The capture date as DD-MM-YYYY, or the empty text. */
export function editorialDate(asset: AssetRecord): string {
  const [, year, month, day] = /^(\d{4})[-:](\d{2})[-:](\d{2})/.exec(captureDate(asset)) ?? [];
  return year ? `${day}-${month}-${year}` : '';
}

export function stripEditorialPrefix(title: string, prefix: string): string {
  if (!prefix) return title;
  if (title.startsWith(prefix)) return title.slice(prefix.length);
  return title === prefix.trimEnd() ? '' : title;
}

/** The title's own caption when it names the capture date and the place, else a new one. */
export function editorialPrefixForTitle(title: string, asset: AssetRecord, location: unknown): string {
  const date = editorialDate(asset);
  const generated = editorialPrefix(asset, location);
  if (!generated) return '';
  const [caption = '', place] = new RegExp(`^${date}\\s*[-–—]\\s*([^:]{1,100}):\\s*`, 'i').exec(title) ?? [];
  return place && namesPlace(place, textOf(location)) ? caption : generated;
}

export function addEditorialPrefixOnce(title: unknown, prefix: string): string {
  const text = textOf(title);
  return text.startsWith(prefix) ? text : prefix + text;
}

/** The title and its recorded prefix as they have to be for this choice and place. */
export function editorialTitle(
  asset: AssetRecord,
  { title, recorded, editorial, location }: { title: string; recorded: unknown; editorial: boolean; location: unknown },
): { title: string; editorialPrefix: string } {
  const plain = stripEditorialPrefix(title, textOf(recorded));
  const prefix = editorial ? editorialPrefixForTitle(plain, asset, location) : '';
  return { title: addEditorialPrefixOnce(plain, prefix), editorialPrefix: prefix };
}

/** A change of place or editorial use, with the title that follows from it. */
export function withEditorialTitle(asset: AssetRecord, patch: MetadataPatch): MetadataPatch {
  const metadata = { ...asset.metadata, ...patch };
  const { title, editorialPrefix: recorded, editorial, location } = metadata;
  if (!editorial && !asset.metadata?.editorial) return patch;
  return {
    ...patch,
    ...editorialTitle(asset, { title: textOf(title), recorded, editorial: Boolean(editorial), location }),
  };
}

function namesPlace(place: string, location: string): boolean {
  const folded = foldedPlace(place);
  return folded !== '' && [location, ...location.split(/[,;]/)].some((part) => foldedPlace(part) === folded);
}

function foldedPlace(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
