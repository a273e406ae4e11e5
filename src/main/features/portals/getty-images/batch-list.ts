/*
 * Drives the portal's batch list in the open page, to find the batches of a date and to make a new
 * one. findDatedBatches learns how the portal words the type, goes back to page 1 and reads page
 * after page, keeping the cards whose type and name fit. createBatch fills in the dialog, reads
 * the fields back, submits, and takes the id from a link that the list did not show before. Both
 * work on the page as it stands, so the caller must have opened the batch list first.
 */
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { MOUSE_AFTER_MS, press, pressMouse } from '../page-input.ts';
import { PortalError } from '../types.ts';
import { batchNumberForDate } from './batch-names.ts';
import { clickSelector, findControl, pressSelector, setInput, waitFor } from './page-operations.ts';
import { exists, inPage, isGone, marked } from './page-scripts.ts';
import type { SubmissionType } from './submission-types.ts';
import { acceptUploadRequirements } from './upload-window.ts';

export interface DatedBatch {
  id: string;
  name: string;
  /**
   * Place in the series of its date, counted from 1: "07-03-2025" has 1 and "07-03-2025 Batch 3"
   * has 3.
   */
  number: number;
  /** The files that the list counts in it. */
  count: number;
}

interface Card {
  name: string;
  /**
   * The label as the portal words it, so it is compared with the text from readTypeLabel and not
   * with a SubmissionType.
   */
  type: string;
  /**
   * Empty when the card has no link; findDatedBatches then passes over the card, since idOf would
   * throw on an empty address.
   */
  link: string;
  count: number;
}

interface ListPage {
  cards: Card[];
  number: number;
  hasNext: boolean;
}

const MAX_PAGES = 50;
const pagination = 'nav.MuiPagination-root';
const currentPage = `${pagination} button[aria-current="page"]`;
const nextPage = `${pagination} button:has(${marked('NavigateNextIcon')})`;
/**
 * Empty text counts as page 1. The expression is pasted into several page scripts, so that
 * reading, advancing and returning all go by the same number.
 */
const pageNumber = `Number(textOf(document.querySelector('${currentPage}')) || 1)`;
const card = marked('submission-batch-list-item');
const drawer = marked('batch-list-search-and-filter-drawer');
const dialog = marked('create-batch-dialog');
const typeInput = `${dialog} input[name="submission_type"]`;
const nameInput = `${dialog} input[name="submission_name"]`;

/**
 * The count adds up the first number in each status part of a card: parts reading "3" and "2" give
 * 5, and a part without digits adds 0. The backslash is doubled because this is a template string;
 * the page must receive a single one.
 */
const readList = inPage(`
  const countOf = (element) => Number(/\\d+/.exec(element.textContent)?.[0] ?? 0);
  const next = document.querySelector('${nextPage}');
  return {
    cards: all('${card}').map((one) => ({
      name: textOf(one.querySelector('${marked('submission-batch-name')}')),
      type: textOf(one.querySelector('${marked('submission-type-label')}')),
      link: one.querySelector('a[href*="/batches/"]')?.href ?? '',
      count: all('[data-testid^="batch-status-counts-"]', one).reduce((sum, part) => sum + countOf(part), 0),
    })),
    number: ${pageNumber},
    hasNext: !!next && !next.disabled,
  };
`);

/**
 * The last non-empty part of the path, so a trailing slash or a query does not matter:
 * /batches/42/ gives 42.
 */
const idOf = (link: string): string => new URL(link).pathname.split('/').filter(Boolean).at(-1) ?? '';

/** Today's batches of one type, in the order of the list. */
export async function findDatedBatches(page: PortalPage, type: SubmissionType, date: string): Promise<DatedBatch[]> {
  await waitFor(page, exists(marked('submission-batch-range')), {
    timeoutMs: 20_000,
    message: ui('Getty Images did not load the batch list.'),
  });
  const label = await readTypeLabel(page, type);
  await showFirstPage(page);
  const found: DatedBatch[] = [];
  for (let count = 1; count <= MAX_PAGES; count++) {
    const { cards, number: current, hasNext } = await page.evaluate<ListPage>(readList);
    for (const { name, type: cardType, link, count: files } of cards) {
      const number = batchNumberForDate(name, date);
      if (number && cardType === label && link) found.push({ id: idOf(link), name, number, count: files });
    }
    if (!hasNext) return found;
    await pressSelector(page, nextPage, ui('Getty Images could not open the next batch-list page.'));
    // The page number must have risen before the next read; otherwise the same cards could be read
    // again and their batches found twice.
    await waitFor(page, inPage(`return ${pageNumber} > ${current};`), {
      message: ui('Getty Images did not advance the batch list.'),
    });
  }
  // Fails rather than returning what was found so far: getOrCreateBatch numbers a new batch after
  // the highest one found, and a partial list could make it reuse a number.
  throw new PortalError(ui('Getty Images has more batch-list pages than the app can inspect.'));
}

/** The portal writes the types in the user's language; its filter tells how it calls this one. */
async function readTypeLabel(page: PortalPage, type: SubmissionType): Promise<string> {
  const option = marked(`search-by-batch-type-${type}`);
  const label = inPage(`return textOf(document.querySelector('${option}')?.closest('label'));`);
  let text = await page.evaluate<string>(label);
  if (!text) {
    const notOpened = ui('Getty Images did not open the batch filters.');
    await clickSelector(page, marked('open-search-and-filter-button'), notOpened);
    await waitFor(page, exists(option), {
      timeoutMs: 10_000,
      message: ui`Getty Images did not show the batch type filter for ${type}.`,
    });
    text = await page.evaluate<string>(label);
  }
  if (!text) throw new PortalError(ui`Getty Images did not expose a label for batch type ${type}.`);
  // Also closes a drawer that was open before this call, and waits until it is gone before the
  // caller starts to turn pages.
  if (await page.evaluate<boolean>(exists(drawer))) {
    const notClosed = ui('Getty Images did not close the batch filters.');
    await clickSelector(page, marked('close-search-and-filter-drawer'), notClosed);
    await waitFor(page, isGone(drawer), { timeoutMs: 5000, message: ui('Getty Images kept the batch filters open.') });
  }
  return text;
}

/** An earlier run may have left the list on another page. */
async function showFirstPage(page: PortalPage): Promise<void> {
  if ((await page.evaluate<number>(inPage(`return ${pageNumber};`))) === 1) return;
  // The text must be exactly 1, so that the buttons for pages 10 or 21 do not match.
  const hasClicked = await page.evaluate<boolean>(
    inPage(`
      const first = all('${pagination} button').find((button) => textOf(button) === '1' && !button.disabled);
      first?.click();
      return !!first;
    `),
  );
  if (!hasClicked) throw new PortalError(ui('Getty Images could not return to the first batch-list page.'));
  await waitFor(page, inPage(`return ${pageNumber} === 1;`), {
    message: ui('Getty Images did not return to the first batch-list page.'),
  });
}

/** Makes a batch through the portal's dialog and answers its id. */
export async function createBatch(page: PortalPage, type: SubmissionType, name: string): Promise<string> {
  // Their overlay would catch the next click.
  await acceptUploadRequirements(page);
  // Names alone do not identify the new batch: a batch of another type may bear the same date, and
  // "07-03-2025" is also part of "07-03-2025 Batch 2". The links noted here, before the dialog
  // opens, let the search after submitting leave out the batches that were already listed.
  const links = `all('${card} a[href*="/batches/"]').map((link) => link.href)`;
  const earlier = await page.evaluate<string[]>(inPage(`return ${links};`));
  await clickSelector(page, marked('create-batch-button'), ui('Getty Images did not show the create-batch control.'));
  await waitFor(page, exists(dialog), { message: ui('Getty Images did not open the batch dialog.') });
  await chooseType(page, type);
  await setInput(page, nameInput, name);
  // Reads both fields back just before submitting, because a batch with the wrong type or name
  // would not be found as part of its series later.
  const [typeRead, nameRead] = await page.evaluate<string[]>(
    inPage(`return ['${typeInput}', '${nameInput}'].map((field) => document.querySelector(field)?.value ?? '');`),
  );
  if (typeRead !== type || nameRead !== name) {
    const details = [typeRead || 'empty', nameRead || 'empty'] as const;
    throw new PortalError(ui`Getty batch details did not stick (type: ${details[0]}, name: ${details[1]}).`);
  }
  await submit(page, name);
  const created = await waitFor<string>(
    page,
    inPage(`
      const earlier = ${JSON.stringify(earlier)};
      const isCalled = (one) => textOf(one.querySelector('${marked('submission-batch-name')}')).includes(${JSON.stringify(name)});
      const linkOf = (one) => one.querySelector('a[href*="/batches/"]')?.href;
      return all('${card}').filter(isCalled).map(linkOf).find((link) => link && !earlier.includes(link));
    `),
    { timeoutMs: 30_000, message: ui('Getty Images created no visible batch for today.') },
  );
  return idOf(created);
}

async function chooseType(page: PortalPage, type: SubmissionType): Promise<void> {
  // Serves twice: to skip the menu when the type is set already, and at the end to confirm that
  // the choice has reached the form's input.
  const isChosen = `document.querySelector('${typeInput}')?.value === '${type}'`;
  if (!(await page.evaluate<boolean>(isChosen))) {
    const option = `[role="option"][data-value="${type}"]`;
    const menu = await findControl(page, `${marked('create-batch-submission-type')} [role="combobox"]`);
    await press(page, menu);
    // A timeout here is no failure yet; it only means that the first press did not open the menu,
    // and the mouse is tried next. The wait after that one does throw.
    const isOpen = await waitFor(page, exists(option), { timeoutMs: MOUSE_AFTER_MS }).catch(() => false);
    if (!isOpen) await pressMouse(page, menu);
    await waitFor(page, exists(option), {
      message: ui`Getty Images did not show submission type ${type} in the batch menu.`,
    });
    await clickSelector(page, option, ui('Getty Images did not select the submission type.'));
  }
  await waitFor(page, isChosen, {
    timeoutMs: 5000,
    everyMs: 150,
    message: ui`Getty Images did not apply submission type ${type}.`,
  });
}

async function submit(page: PortalPage, name: string): Promise<void> {
  // Checks and submits within one script, so nothing can alter the name between the two. With a
  // form, requestSubmit runs its validation and submit handlers; without one, the button is
  // clicked.
  const hasSubmitted = await page.evaluate<boolean>(
    inPage(`
      const button = document.querySelector('${marked('create-batch-confirm-button')}');
      const field = document.querySelector('${nameInput}');
      if (!button || !isEnabled(button) || field?.value !== ${JSON.stringify(name)}) return false;
      const form = button.closest('form');
      if (form?.requestSubmit) form.requestSubmit(button);
      else button.click();
      return true;
    `),
  );
  if (!hasSubmitted) throw new PortalError(ui('Getty Images could not submit the dated batch form.'));
  // The dialog going away is the sign that the portal took the form. If it stays, the last 500
  // characters of its text join the message, as they may hold the portal's reason. A destroyed
  // window can no longer be asked, so its own error goes on.
  await waitFor(page, isGone(dialog), { timeoutMs: 20_000 }).catch(async (error) => {
    if (page.window.isDestroyed()) throw error;
    const text = await page.evaluate<string>(`document.querySelector('${dialog}')?.innerText.trim().slice(-500) ?? ''`);
    const message = ui('Getty Images left the create-batch dialog open; the batch was not submitted.');
    throw new PortalError(text ? `${message} ${text}` : message);
  });
}
