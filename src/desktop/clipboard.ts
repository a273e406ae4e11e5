import type { AppWindows } from './app-windows.ts';
import type { Desktop } from './types.ts';

/** The browser writes the system's clipboard for one of the pages; selection and focus there stay as they are. */
export function createClipboard({ anyPage }: Pick<AppWindows, 'anyPage'>): Desktop['clipboard'] {
  return {
    writeText: async (text) => {
      const written = await anyPage()?.evaluate<boolean>(`{
        const write = (event) => {
          event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
          event.preventDefault();
          event.stopImmediatePropagation();
        };
        addEventListener('copy', write, { capture: true });
        const done = document.execCommand('copy');
        removeEventListener('copy', write, { capture: true });
        done;
      }`);
      if (!written) throw new Error('The text could not be copied.');
    },
  };
}
