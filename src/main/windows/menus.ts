import type { Desktop, MenuEntry, MenuTemplate } from '../../desktop/types.ts';
import type { PageMessages } from '../ipc/page-messages.ts';
import { translate } from '../translation/translate.ts';

interface Dependencies {
  menu: Desktop['menu'];
  windows: Pick<Desktop['windows'], 'focused'>;
  messages: PageMessages;
  language?: string;
}

/** Builds the application menu anew, in the language given. */
export function installMenus({ menu, windows, messages, language = 'en' }: Dependencies): void {
  const text = (label: string) => translate(label, language);
  const separator: MenuEntry = { type: 'separator' };
  const template: MenuTemplate[] = [
    {
      label: 'Ferlane',
      entries: [
        { label: text('About Ferlane'), role: 'about' },
        separator,
        { label: text('Quit Ferlane'), role: 'quit' },
      ],
    },
    {
      label: text('File'),
      entries: [
        {
          label: text('Open asset folder…'),
          accelerator: 'CmdOrCtrl+O',
          click: () => messages.to(windows.focused(), 'onOpenRequested'),
        },
        separator,
        { label: text('Close window'), role: 'close', accelerator: 'CmdOrCtrl+Shift+W' },
      ],
    },
    {
      label: text('Edit'),
      entries: [
        { label: text('Undo'), role: 'undo' },
        { label: text('Redo'), role: 'redo' },
        separator,
        { label: text('Cut'), role: 'cut' },
        { label: text('Copy'), role: 'copy' },
        { label: text('Paste'), role: 'paste' },
      ],
    },
    {
      label: text('View'),
      entries: [
        { label: text('Reload'), role: 'reload' },
        { label: text('Toggle Developer Tools'), role: 'toggleDevTools' },
        separator,
        { label: text('Toggle full screen'), role: 'togglefullscreen' },
      ],
    },
  ];
  menu.set(template);
}
