/*
 * Draws the measures of one asset as rows of a card and later finds these rows in the page again,
 * so that the same measures can be read for other assets. One table holds the name, label and
 * reader of each row. Drawing writes the name into the element's dataset, and shownTechnicalRows
 * uses it to get back to the reader. A reader answers UNKNOWN for a missing measure, and toElement
 * recognizes the missing value by that very text.
 */
import type { RequirementField } from '../../../shared/agencies/requirement.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';
import { UNKNOWN } from './technical-card.ts';

type Read = (asset: AssetRecord) => string;

interface TechnicalRow {
  /** What the row is found by, as `data-asset-technical`. */
  name: string;
  label: string;
  /** What agencies can object to; nobody minds the orientation. */
  field: RequirementField | '';
  read: Read;
  /**
   * Videos get the rows with and without this flag; other assets get only those without it.
   */
  isForVideos?: boolean;
}

/** The measures below the card's own rows, in order. */
const ROWS: readonly TechnicalRow[] = [
  { name: 'duration', label: ui('Duration'), field: 'duration', read: duration, isForVideos: true },
  {
    name: 'pixelDimensions',
    label: ui('Pixel dimensions'),
    field: 'pixelDimensions',
    read: whenSized((width, height) => ui`${width} × ${height} px`),
  },
  {
    name: 'resolution',
    label: ui('Resolution'),
    field: 'resolution',
    read: whenSized((width, height) => ui`${((width * height) / 1_000_000).toFixed(2)} MP`),
  },
  { name: 'orientation', label: ui('Orientation'), field: '', read: whenSized(orientation), isForVideos: true },
  { name: 'frameRate', label: ui('Frame rate'), field: 'frameRate', read: frameRate, isForVideos: true },
  { name: 'codec', label: ui('Video codec'), field: 'codec', read: codec, isForVideos: true },
];

const READ: ReadonlyMap<string, Read> = new Map(ROWS.map(({ name, read }) => [name, read]));

/** Takes the place of the rows of another asset. */
export function showTechnicalRows(card: Element, asset: AssetRecord | undefined): void {
  // Without this, rows would pile up with each asset shown. No asset at all just clears them.
  for (const row of card.querySelectorAll('[data-asset-technical]')) row.remove();
  if (asset) card.append(...ROWS.filter(({ isForVideos }) => asset.isVideo || !isForVideos).map(toElement(asset)));
}

/** The rows shown now, each with its text for any asset. */
export function shownTechnicalRows(): { value: HTMLElement | null; read: Read }[] {
  const rows = [...document.querySelectorAll<HTMLElement>('.technical-card [data-asset-technical]')];
  return rows.flatMap((row) => {
    const read = READ.get(row.dataset.assetTechnical ?? '');
    // A row whose name is not in the table is left out.
    return read ? [{ value: row.querySelector('b'), read }] : [];
  });
}

function toElement(asset: AssetRecord) {
  // The `b` element holds the value alone, because shownTechnicalRows looks for it to replace the
  // text without the label.
  return ({ name, label, field, read }: TechnicalRow): HTMLElement => {
    const value = read(asset);
    const className = value === UNKNOWN ? 'technical-value-missing' : '';
    const dataset = { assetTechnical: name, requirementField: field };
    return element('span', { className, dataset }, `${label} `, element('b', { title: value }, value));
  };
}

function whenSized(text: (width: number, height: number) => string): Read {
  return ({ technical }) => {
    const { width, height } = technical ?? {};
    // A width or height of 0 counts as missing too. With 6000 and 4000, the resolution row says
    // 24.00 MP.
    return width && height ? text(width, height) : UNKNOWN;
  };
}

function duration({ technical }: AssetRecord): string {
  const seconds = technical?.duration ?? 0;
  // NaN, infinite, zero and negative lengths are all unknown; 12.34 becomes 12.3 seconds.
  return Number.isFinite(seconds) && seconds > 0 ? ui`${seconds.toFixed(1)} seconds` : UNKNOWN;
}

function orientation(width: number, height: number): string {
  if (width === height) return ui('Square');
  return width > height ? ui('Horizontal') : ui('Vertical');
}

function frameRate({ technical }: AssetRecord): string {
  return technical?.frameRate ? ui`${technical.frameRate} fps` : UNKNOWN;
}

function codec({ technical }: AssetRecord): string {
  return technical?.codec || UNKNOWN;
}
