import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { captureDate, readableSize } from '../../../runtime/asset-facts.ts';
import { formatListDate } from '../../../runtime/display-dates.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { formatListDuration } from '../asset-texts.ts';
import type { GalleryDependencies } from '../dependencies.ts';

type FooterDependencies = Pick<GalleryDependencies, 'grid' | 'renderAgencyRibbon' | 'filenameWarning'>;

const SHOWN_KEYWORDS = 10;

/** What stands under a picture, or in the list view beside it. */
export function renderFooter(deps: FooterDependencies, asset: AssetRecord): HTMLElement {
  if (!deps.grid.classList.contains('list-view')) {
    return element('div', { className: 'asset-delivery' }, deps.renderAgencyRibbon(asset));
  }
  return element(
    'div',
    { className: 'asset-delivery asset-list-info' },
    summary(asset.metadata ?? {}),
    element('div', { className: 'asset-list-state' }, dateLine(asset), deps.renderAgencyRibbon(asset)),
    fileFacts(deps, asset),
  );
}

function summary(metadata: AssetMetadata): HTMLElement {
  const title = metadata.title?.trim();
  const description = metadata.description?.trim();
  return element(
    'div',
    { className: 'asset-list-summary' },
    title
      ? element('div', { className: 'asset-list-title', title, translate: 'no' }, title)
      : element('div', { className: 'asset-list-title', title: ui('Untitled asset') }, ui('Untitled asset')),
    description
      ? element('div', { className: 'asset-list-description', translate: 'no' }, description)
      : element('div', { className: 'asset-list-description' }, ui('No description yet')),
    element('dl', { className: 'asset-list-context' }, ...context(metadata)),
  );
}

function context(metadata: AssetMetadata): HTMLElement[] {
  const categories = filled([metadata.category, metadata.category2]);
  const keywords = filled(metadata.keywords ?? []);
  const location = metadata.location?.trim();
  return [
    ...fact(ui('Use'), metadata.editorial ? ui('Editorial use') : ui('Commercial use')),
    ...(location ? fact(ui('Location'), ownWords(location)) : []),
    ...(categories.length > 0 ? fact(ui('Categories'), ...separated(categories)) : []),
    ...(keywords.length > 0 ? fact(ui('Keywords'), ...keywordList(keywords)) : []),
  ];
}

function fact(label: string, ...value: (Node | string)[]): HTMLElement[] {
  return [element('dt', {}, label), element('dd', {}, ...value)];
}

/** A text node for each, so that each is translated by itself. */
const separated = (texts: string[]): string[] => texts.flatMap((text, index) => (index > 0 ? [', ', text] : [text]));

function keywordList(keywords: string[]): (Node | string)[] {
  const shown = ownWords(keywords.slice(0, SHOWN_KEYWORDS).join(', '));
  const others = keywords.length - SHOWN_KEYWORDS;
  if (others <= 0) return [shown];
  return [shown, ' ', element('span', { className: 'asset-list-more' }, ui`+${others} more`)];
}

function dateLine(asset: AssetRecord): HTMLElement | null {
  const captured = captureDate(asset);
  const date = formatListDate(captured || asset.modified);
  if (!date) return null;
  return element('div', { className: 'asset-list-date' }, captured ? ui`Captured · ${date}` : ui`Modified · ${date}`);
}

function fileFacts(deps: FooterDependencies, asset: AssetRecord): HTMLElement {
  const { width, height, duration, frameRate, codec } = asset.technical ?? {};
  return element(
    'div',
    { className: 'asset-list-file' },
    fileName(deps, asset),
    ...[
      width && height ? ui`${width} × ${height}px` : '',
      asset.isVideo ? formatListDuration(duration) : '',
      asset.size ? readableSize(asset.size) : '',
      frameRate ? ui`${frameRate} fps` : '',
    ].map((text) => text && element('span', {}, text)),
    codec ? ownWords(codec) : null,
  );
}

function fileName(deps: FooterDependencies, asset: AssetRecord): HTMLElement {
  const name = element('span', { translate: 'no', title: asset.name }, asset.name);
  const warning = deps.filenameWarning(asset);
  return element('span', { className: warning ? 'asset-list-filename invalid' : 'asset-list-filename' }, name, warning);
}

function filled(values: readonly (string | undefined)[]): string[] {
  return values.map((value) => value?.trim() ?? '').filter(Boolean);
}
