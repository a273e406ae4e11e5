import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';
import { copyButton } from '../../metadata/form/copyable-field.ts';

/** The keyword features add these, some of them later than the studio is arranged. The Getty panel has suggestions of its own. */
const KEYWORD_TOOLS = [
  '.keyword-tools-switch',
  '.keyword-suggestions-toggle[aria-controls="keyword-suggestions-panel"]',
  '#keyword-suggestions-panel',
  '.keyword-presets-panel',
  '.getty-keywords-panel',
];

export interface Studio {
  videoSettings: HTMLElement;
  /** Puts every control back to where it was. */
  undo(): void;
}

/** Lays the metadata form out for a wide window; null while parts that it needs are missing. */
export function arrangeStudio(panel: HTMLElement): Studio | null {
  const overview = document.querySelector<HTMLElement>('.detached-asset-overview');
  const info = overview?.querySelector('.detached-asset-info');
  const heading = overview?.querySelector<HTMLElement>('.asset-heading');
  const headingActions = heading?.querySelector<HTMLElement>('.asset-heading-actions');
  const generateRow = panel.querySelector<HTMLElement>('.metadata-generate-row');
  const keywordField = panel.querySelector<HTMLElement>('.keyword-field');
  if (!overview || !heading || !headingActions || !generateRow || !keywordField) return null;

  const moves = createMoves();
  const part = (selector: string) => panel.querySelector<HTMLElement>(selector);
  const field = (id: string) => document.getElementById(id)?.closest('label') ?? null;

  const describe = element('h3', { className: 'detached-describe-heading' }, ui('Describe the asset'));
  const copyable = addCopyButtons();
  const titleGroup = element(
    'div',
    { className: 'detached-studio-title-group' },
    element('h2', {}, ui('Asset metadata')),
  );
  const header = element('header', { className: 'detached-studio-header' }, titleGroup);
  const keywordCard = element('section', { className: 'detached-keyword-card', 'aria-label': ui('Keywords') });
  const flags = element('div', { className: 'detached-classification-flags' });
  const classification = card('detached-classification-card', ui('Classification'));
  const rights = card('detached-rights-card', ui('Rights & pricing'));
  const rightsGrid = element('div', { className: 'detached-rights-grid' });
  const prices = element('div', { className: 'detached-price-group' });
  const videoSettings = element(
    'details',
    { className: 'detached-video-settings' },
    element('summary', {}, ui('Video settings')),
  );
  const technical = card('detached-technical-details', ui('Technical details'));
  const details = element('div', { className: 'detached-details-stack' }, classification, rights);
  const bottom = element('div', { className: 'detached-studio-bottom' }, keywordCard, details, technical);

  panel.classList.add('detached-metadata-studio');
  info?.prepend(describe);
  panel.prepend(header, bottom);
  moves.into(header, generateRow);
  moves.into(titleGroup, headingActions, heading);
  moves.after(header, overview);
  const tools = KEYWORD_TOOLS.map(part).filter((tool) => !tool?.parentElement?.closest('.keyword-tools-switch'));
  moves.into(keywordCard, part('.keyword-header-row'), keywordField, ...tools);
  moves.into(classification, document.getElementById('category-input')?.closest<HTMLElement>('.field-row') ?? null);
  classification.append(flags);
  moves.into(flags, field('editorial-input'), field('illustration-input'), field('ai-generated-input'));
  moves.into(rightsGrid, field('releases-input'));
  rightsGrid.append(prices);
  moves.into(prices, field('price-input'), field('price-multi-use-input'));
  moves.into(rightsGrid, field('copyright-input'), field('creator-input'));
  moves.into(videoSettings, field('shot-speed-input'), part('.movement-field'));
  rights.append(rightsGrid, videoSettings);
  moves.into(technical, part('.technical-card'));

  return {
    videoSettings,
    undo() {
      const present = [...keywordCard.children].filter((child) => child.matches(KEYWORD_TOOLS.join()));
      moves.undo();
      keywordField.after(...present);
      for (const { label, button } of copyable) {
        button.remove();
        label.classList.remove('detached-studio-copyable');
      }
      for (const added of [describe, header, bottom]) added.remove();
      panel.classList.remove('detached-metadata-studio');
    },
  };
}

function card(className: string, title: string): HTMLElement {
  return element('section', { className }, element('h3', {}, title));
}

/** Title and description have none in the narrow form. */
function addCopyButtons(): { label: HTMLElement; button: HTMLElement }[] {
  const fields = [
    { name: 'title', title: ui('Copy title') },
    { name: 'description', title: ui('Copy description') },
  ];
  return fields.flatMap(({ name, title }) => {
    const label = document.querySelector(`.detached-asset-overview #${name}-input`)?.closest('label');
    if (!label || label.querySelector(`[data-copy-field-button="${name}"]`)) return [];
    const button = copyButton(name, title);
    button.classList.add('detached-studio-copy');
    label.classList.add('detached-studio-copyable');
    label.querySelector('.field-label-text')?.after(button);
    return [{ label, button }];
  });
}

/** Moves elements and remembers where each of them came from. */
function createMoves() {
  const markers = new Map<HTMLElement, Comment>();

  function mark(node: HTMLElement): void {
    if (markers.has(node)) return;
    const marker = document.createComment('');
    node.before(marker);
    markers.set(node, marker);
  }

  return {
    into(host: HTMLElement, ...nodes: (HTMLElement | null)[]): void {
      for (const node of nodes) {
        if (!node) continue;
        mark(node);
        host.append(node);
      }
    },
    after(place: HTMLElement, node: HTMLElement): void {
      mark(node);
      place.after(node);
    },
    undo(): void {
      for (const [node, marker] of markers) {
        if (marker.isConnected) marker.replaceWith(node);
      }
    },
  };
}
