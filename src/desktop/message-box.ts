import { join } from 'node:path';
import type { AppWindow } from './app-window.ts';
import { placed } from './place-window.ts';
import type { DesktopDialogs, DesktopMessages, DesktopWindow, MessageBoxOptions, WindowOptions } from './types.ts';

interface MessageBoxDependencies {
  appRoot: string;
  appName(): string;
  /** A window of the shell's own, which the program does not see. */
  createWindow(options: WindowOptions): AppWindow;
  findWindow(window: DesktopWindow): AppWindow | undefined;
  /** Has the keyboard's focus now. */
  focused(): DesktopWindow | null;
  messages: Pick<DesktopMessages, 'handle' | 'on'>;
}

type Answer = { response: number; checkboxChecked: boolean };

interface OpenBox {
  options: MessageBoxOptions;
  parent: AppWindow | undefined;
  settle(answer: Answer): void;
}

const size = { width: 440, height: 180 };

/** Message boxes are small windows of the shell's own page, the same on every system. */
export function createMessageBoxes(
  dependencies: MessageBoxDependencies,
): Pick<DesktopDialogs, 'messageBox' | 'errorBox'> {
  const { appRoot, appName, createWindow, findWindow, focused, messages } = dependencies;
  const boxes = new Map<DesktopWindow, OpenBox>();

  messages.handle('box.open', ({ window }) => boxes.get(window)?.options);
  messages.on('box.ready', ({ window }, height) => {
    const box = boxes.get(window);
    // Shown also when it could not get its size; a box already answered is gone by now.
    if (box) void fitBox(window as AppWindow, Number(height), box.parent).then(window.show, window.show);
  });
  messages.on('box.answer', ({ window }, response, checkboxChecked) => {
    boxes.get(window)?.settle({ response: Number(response), checkboxChecked: checkboxChecked === true });
  });

  const messageBox: DesktopDialogs['messageBox'] = async (options, parentWindow) => {
    const parent = parentWindow ? findWindow(parentWindow) : undefined;
    const before = focused() ?? parent;
    const window = createWindow({
      ...size,
      title: options.title ?? appName(),
      icon: join(appRoot, 'Icons/ferlane.png'),
      show: false,
      preload: join(appRoot, 'src/desktop/page/box.page.js'),
    });
    const stopFocus = keepInFront(window, parent, before);
    try {
      return await new Promise<Answer>((settle, fail) => {
        boxes.set(window, { options, parent, settle });
        const response = options.cancelId ?? options.buttons.length - 1;
        window.on('closed', () => settle({ response, checkboxChecked: options.checkboxChecked ?? false }));
        window.loadPage(join(appRoot, 'src/desktop/page/box.html')).catch(fail);
      });
    } finally {
      stopFocus();
      boxes.delete(window);
      window.destroy();
    }
  };
  return {
    messageBox,
    errorBox: async (title, content) => {
      process.stderr.write(`${title}\n\n${content}\n`);
      // Without a window the text above has to do.
      await messageBox({ type: 'error', title, message: title, detail: content, buttons: ['OK'] }).catch(() => {});
    },
  };
}

/** Makes the window as high as its text, in the middle of its parent. */
async function fitBox(window: AppWindow, height: number, parent: AppWindow | undefined): Promise<void> {
  const area = await (parent ?? window).bounds();
  // Its own place counts only once it has one.
  await window.bounds();
  const page = await window.page();
  await page?.setBounds(placed({ width: size.width, height }, area));
  await page?.setContentSize(size.width, height);
}

/** While the box is open its parent takes no input, and hands the focus on. Then the user is back where they were `before`. */
function keepInFront(box: AppWindow, parent: AppWindow | undefined, before: DesktopWindow | undefined): () => void {
  if (!parent) return () => {};
  parent.tellShell({ kind: 'curtain', on: true });
  const stop = parent.onFocus(() => box.focus());
  return () => {
    stop();
    parent.tellShell({ kind: 'curtain', on: false });
    (before?.isDestroyed() ? parent : before)?.focus();
  };
}
