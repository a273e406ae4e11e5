/*
 * Gathers the inspector's elements that the layouts move into one record, and adds the headings
 * and the slot that the steps need. prepareParts first checks that the main elements exist, and
 * only then lets findParts run, which changes the document as it goes. The elements are looked up
 * once, while they stand in their first places; later moves don't matter, because the record holds
 * the nodes themselves. It is meant to run once for a document, as a second run would insert the
 * headings again.
 */
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

/**
 * Follows from what findParts returns, so a new part is added there and nowhere else.
 */
export type LayoutParts = ReturnType<typeof findParts>;

/** What both layouts arrange, and what only the second one shows. Null while parts of the inspector are missing. */
export function prepareParts() {
  // One missing element here means null, and the caller then sets up no layouts. It is asked
  // before findParts starts, since `find` throws for a missing element, perhaps after headings
  // were inserted.
  const needed = [
    '.app-shell',
    '.inspector .asset-heading',
    '#metadata-panel > .metadata-generate-row',
    '#delivery-panel',
    '#ai-settings-panel',
    '#title-input',
    '#description-input',
    '#inspector-layout-card',
    '#copy-all-words',
    '#paste-copied-metadata',
  ];
  return needed.every((selector) => document.querySelector(selector)) ? findParts() : null;
}

function findParts() {
  const find = (selector: string): HTMLElement => {
    const found = document.querySelector<HTMLElement>(selector);
    if (!found) throw new Error(`The inspector has no ${selector}`);
    return found;
  };
  // The label around an input is what moves, so that the caption goes along. Null where the input
  // or its label is missing, which the layouts filter out.
  const field = (selector: string) => document.querySelector(selector)?.closest<HTMLElement>('label') ?? null;
  const rowOf = (selector: string) => document.querySelector(selector)?.closest<HTMLElement>('.field-row') ?? null;

  const title = find('#title-input').closest('label') ?? find('#title-input');
  const description = find('#description-input').closest('label') ?? find('#description-input');
  const locationRow = rowOf('#location-input');
  const review = element('h3', { className: 'workflow-heading workflow-describe' }, ui('Review generated text'));
  const keywords = element('h3', { className: 'workflow-heading workflow-tag' }, ui('Keywords'));
  const categorize = element('h3', { className: 'workflow-heading' }, ui('Categorize'));
  const sourceSlot = element('div', { className: 'ai-workspace-block' });
  const generateRow = find('.metadata-generate-row');

  // Neither layout takes these headings out again. arrangeTabs even needs `review` as the mark
  // before which the generate row stands.
  title.before(review);
  description.after(keywords, categorize);
  // The slot stays empty until arrangeSteps moves the source row into it.
  generateRow.prepend(sourceSlot);
  for (const part of [title, description]) part.classList.add('workflow-describe');
  find('.keyword-field').classList.add('workflow-tag');

  // `afterLocation` and the rows must be read before a layout moves anything: the first is the
  // neighbour before which the location row returns, and `rowOf` finds a row by a field that may
  // later stand in another. `#price-input`, for one, is in the video row under 'current' and in
  // the editorial row under 'ai-workspace'. Both layouts list the same eight fields, so a field
  // taken out of one list has to turn up in another of the same layout.
  return {
    shell: find('.app-shell'),
    inspector: find('.inspector'),
    preview: find('.preview-wrap'),
    heading: find('.asset-heading'),
    tabs: find('.workspace-tabs'),
    metadataPanel: find('#metadata-panel'),
    deliveryPanel: find('#delivery-panel'),
    aiPanel: find('#ai-settings-panel'),
    technicalCard: document.querySelector<HTMLElement>('.technical-card'),
    copyActions: document.getElementById('metadata-copy-actions'),
    copyWords: find('#copy-all-words'),
    pasteButton: find('#paste-copied-metadata'),
    generateRow,
    sourceRow: document.querySelector<HTMLElement>('.ai-source-row'),
    sourceSlot,
    /** "Use global settings": the list of sources takes its place where both would stand together. */
    useGlobal: document.querySelector<HTMLElement>('.ai-inherit-wrap'),
    title,
    description,
    locationRow,
    afterLocation: locationRow?.nextElementSibling ?? null,
    review,
    keywords,
    /** The rows of small fields, each with what it holds in the first layout and in the second. */
    rows: [
      {
        row: rowOf('#editorial-input'),
        current: [field('#editorial-input'), field('#illustration-input')],
        'ai-workspace': [field('#price-input'), field('#price-multi-use-input')],
      },
      {
        row: rowOf('#releases-input'),
        current: [field('#releases-input'), field('#ai-generated-input')],
        'ai-workspace': [field('#editorial-input'), field('#ai-generated-input')],
      },
      {
        row: document.getElementById('price-video-fields'),
        current: ['#price-input', '#price-multi-use-input', '#shot-speed-input', '#movement-input'].map(field),
        'ai-workspace': ['#releases-input', '#illustration-input', '#shot-speed-input', '#movement-input'].map(field),
      },
    ],
  };
}
