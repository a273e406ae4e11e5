/*
 * Builds a card with a table of saved generations and reads its content only when it is needed.
 * Two flags steer this: one says that the rows are out of date, the other that the card is on
 * screen. A refresh marks the rows and reads at once if the card is visible; otherwise the reading
 * waits until the card is prepared or scrolls into view. Each row keeps its record, so that its
 * button can write the words back to the asset after a confirmation.
 */
import type { AiGenerationRecord } from '../../../../shared/records/generation.ts';
import { textOf } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { formatDateAndTime } from '../../../runtime/display-dates.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { whenLanguageChanges } from '../../../runtime/page-language.ts';

/** They fill a high screen. Laying out all would keep them waiting. */
const FIRST_ROWS = 25;

interface GenerationHistory {
  card: HTMLElement;
  /** Reads the newest generations again, as soon as the card can be seen. */
  refreshAiGenerationHistory(): void;
  /** The card is about to be seen: what it shows is read while the page draws the rest. */
  prepareAiGenerationHistory(): void;
}

/** The card that lists what was generated on this computer, and puts its words back on their assets. */
export function createGenerationHistory({ api, extensions, state }: WorkspaceContext): GenerationHistory {
  const summary = element('p', { className: 'ai-history-summary' }, ui('Loading saved generations…'));
  const total = element('p', { className: 'ai-history-total' });
  const status = element('p', { className: 'ai-history-status caption', role: 'status', 'aria-live': 'polite' });
  const rows = element('tbody');
  const names = [ui('Date'), ui('Asset'), ui('Generated title'), ui('Restore')].map((name) => element('th', {}, name));
  const credits = element('th', { translate: 'no' }, 'Credits');
  const table = element('table', { hidden: true }, element('thead', {}, element('tr', {}, ...names, credits)), rows);
  const card = element(
    'section',
    { className: 'ai-generation-history-card' },
    element('h2', {}, ui('AI generation history')),
    summary,
    total,
    status,
    table,
  );
  // True from the start, so the first sight of the card triggers the first reading.
  let isOutdated = true;
  let isVisible = false;

  async function load(): Promise<void> {
    // Cleared before the request, not after it. A refresh that arrives during the reading can then
    // mark the rows again, and preparing the card just before it becomes visible does not read
    // twice.
    isOutdated = false;
    try {
      // The request is started first and awaited later, so the number format is made while the
      // answer is on its way.
      const reading = api.getAiGenerationHistory();
      const credits = creditFormat();
      const history = await reading;
      const { newest, count } = history;
      setText(summary, count === 1 ? ui('1 saved generation') : ui`${count} saved generations`);
      setText(total, ui`Total credits used: ${credits.format(history.credits)} credits`);
      drawRows(newest, credits);
      table.hidden = newest.length === 0;
      // The count covers all saved generations, the list only the newest: with a count of 250 and
      // 100 records the note about the last 100 appears.
      const isCut = count > newest.length;
      setText(status, count === 0 ? ui('No generations saved yet.') : isCut ? ui('Showing last 100 here.') : '');
    } catch (error) {
      setText(summary, ui('Could not load AI generation history.'));
      setText(status, errorText(error) || ui('History storage is unavailable.'));
    }
  }

  function drawRows(records: readonly AiGenerationRecord[], credits: Intl.NumberFormat): void {
    const draw = (some: readonly AiGenerationRecord[]) => some.map((record) => rowOf(record, credits));
    const first = draw(records.slice(0, FIRST_ROWS));
    rows.replaceChildren(...first);
    // Of 100 records, 25 are drawn at once and 75 in the next frame. The first row serves as the
    // mark of this drawing: if a later one has replaced it, the remaining rows are dropped instead
    // of being mixed into the newer list. An empty list has no first row and adds nothing.
    requestAnimationFrame(() => {
      // Unless others have been drawn since.
      if (first[0] && rows.firstChild === first[0]) rows.append(...draw(records.slice(FIRST_ROWS)));
    });
  }

  function refreshAiGenerationHistory(): void {
    isOutdated = true;
    // Off screen, the mark alone is enough; several refreshes in a row then cost a single reading
    // later.
    if (isVisible) void load();
  }

  function prepareAiGenerationHistory(): void {
    if (isOutdated) void load();
  }

  // Dates, asset names and titles are data, so they are kept apart from the texts that go through
  // ui. Credits of null show a dash, while 0 is shown as a number.
  function rowOf(record: AiGenerationRecord, credits: Intl.NumberFormat): HTMLTableRowElement {
    const { generatedAt, assetName, assetPath, output } = record;
    const title = textOf(output.title);
    const restore = element('button', { type: 'button', className: 'text-button' }, ui('Restore'));
    restore.addEventListener('click', () => void restoreGeneration(record, restore));
    const badge = element('span', { className: 'ai-history-getty', title: ui('Getty keywords only') }, ui('Getty'));
    return element(
      'tr',
      {},
      element('td', { translate: 'no' }, formatDateAndTime(generatedAt)),
      element('td', { translate: 'no', title: assetPath || assetName }, assetName),
      element(
        'td',
        {},
        output.gettyOnly === true && badge,
        title ? Object.assign(ownWords(title), { title }) : ui('(empty title)'),
      ),
      element('td', {}, restore),
      element('td', { translate: 'no' }, record.credits === null ? '—' : credits.format(record.credits)),
    );
  }

  async function restoreGeneration(record: AiGenerationRecord, button: HTMLButtonElement): Promise<void> {
    // Looked up at the click and not when the row is drawn, because another folder may have been
    // opened since. Only assets in the current list can be restored.
    const asset = state.assets.items.find(({ path }) => path === record.assetPath);
    if (!asset) {
      setText(status, ui('This asset is not in the folder that is open. Open its folder first, then restore.'));
      return;
    }
    const question = ui(
      'The current metadata of this asset will be replaced by the metadata from this generation. Do you want to restore it?',
    );
    // A refusal ends here before anything has changed, and so does a missing confirmation
    // function: existing words are not replaced without a yes.
    if (!(await extensions.confirmTranslated?.(question))) return;
    button.disabled = true;
    const failed = ui('The metadata could not be restored.');
    try {
      // Works on a deep copy, so changes made while applying it cannot reach the record of this
      // row, which can be restored again. If no function for applying is registered, the result is
      // undefined and the failure text is shown.
      const isSaved = await extensions.applyGeneratedMetadataToAsset?.(asset, structuredClone(record.output));
      setText(status, isSaved ? ui`Restored the metadata of ${record.assetName}.` : failed);
    } catch (error) {
      setText(status, errorText(error) || failed);
    }
    button.disabled = false;
  }

  new IntersectionObserver((entries) => {
    // One call can bring several crossings in order of time; the last one tells where the card is
    // now.
    isVisible = entries.at(-1)?.isIntersecting ?? false;
    if (isVisible) prepareAiGenerationHistory();
  }).observe(card);
  // The format for credits is made anew on each load, so reading again also brings the numbers
  // into the new language.
  whenLanguageChanges(refreshAiGenerationHistory);
  return { card, refreshAiGenerationHistory, prepareAiGenerationHistory };
}

/** In the page's language. Making a format takes longer than drawing a row. */
function creditFormat(): Intl.NumberFormat {
  return new Intl.NumberFormat(document.documentElement.lang || 'en', { maximumFractionDigits: 3 });
}
