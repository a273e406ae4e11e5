/*
 * Brings the upload dialog of a batch page into view, gives the files to its input and waits for a
 * sign that the upload has begun. Each wait has its own message for the user and takes the batch's
 * `ending`.
 */
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import type { Ending } from '../ending.ts';
import { setFileInput } from '../page-input.ts';
import { clickSelector, waitFor } from './page-operations.ts';
import { exists, inPage, marked } from './page-scripts.ts';

const openButton = marked('open-upload-dialog-button');
const dialog = marked('file-upload-dialog');
const dialogButton = `${dialog} ${marked('upload-contributions-button')}`;
const fileInput = `#upload-contributions-button${marked('upload-button-file-input')}`;

/** Answers true once the batch's page shows so many files. */
export const showsCards = (count: number): string => inPage(`return all('${marked('item-card')}').length >= ${count};`);

/** Gives files to the page of a batch, which then sends them. */
export async function attachMedia(page: PortalPage, files: string[], ending: Ending): Promise<void> {
  await waitFor(page, exists(dialogButton, openButton), {
    timeoutMs: 20_000,
    message: ui('Getty Images did not show its upload controls.'),
    ending,
  });
  // The dialog may be open already; the menu is clicked only when its button is not there.
  if (!(await page.evaluate<boolean>(exists(dialogButton)))) {
    await clickSelector(page, openButton, ui('Getty Images did not open the upload menu.'));
    await waitFor(page, exists(dialog), { message: ui('Getty Images did not open the file upload menu.'), ending });
  }
  // Counted before the files are given, as cards of earlier files are on the page too.
  const count = await page.evaluate<number>(inPage(`return all('${marked('item-card')}').length;`));
  await setFileInput(page, ending, {
    selector: fileInput,
    files,
    noInput: ui('Getty Images did not expose its media file input.'),
  });
  // One new card is enough: with 3 cards before and 5 files given, this goes on at 4. It does not
  // show that all files have arrived.
  await waitFor(page, showsCards(count + 1), {
    timeoutMs: 60_000,
    everyMs: 500,
    message: ui('Getty Images did not start the selected file upload.'),
    ending,
  });
}
