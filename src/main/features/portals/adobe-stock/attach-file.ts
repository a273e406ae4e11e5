import type { PortalPage } from '../../../../desktop/types.ts';
import { isOnDomain } from '../addresses.ts';
import type { Ending } from '../ending.ts';
import { type Control, chooseFiles, readyToPress } from '../page-input.ts';
import { PortalError } from '../types.ts';
import { failures } from './texts.ts';

/**
 * Refuses the page its direct access to files, so that it falls back to an ordinary input, whose chooser can be
 * answered; and finds the button that opens it.
 */
const findBrowse = `(() => {
  try {
    window.showOpenFilePicker = async () => {
      throw new DOMException('Use the queued file picker.', 'SecurityError');
    };
  } catch {}
  const isBrowse = (button) => /^(browse|bladeren)$/i.test(button.innerText.trim()) && button.getClientRects().length > 0;
  const button = [...document.querySelectorAll('button')].find(isBrowse);
  return button ? (${readyToPress})(button) : null;
})()`;

/** Gives one file to the portal's upload page, which then sends it. */
export async function attachFile(page: PortalPage, file: string, stockDomain: string, ending: Ending): Promise<void> {
  if (!isOnDomain(page.window.url(), stockDomain)) throw new PortalError(failures.otherPage);
  await chooseFiles(page, ending, {
    files: [file],
    limitMs: 15_000,
    find: async () => {
      const button = await page.evaluate<Control | null>(findBrowse);
      if (!button) throw new PortalError(failures.noBrowse);
      return button;
    },
    texts: { notOpened: failures.noChooser, noInput: failures.noInput },
  });
}
