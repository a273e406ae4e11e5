import { join } from 'node:path';
import type { DesktopMessages, DesktopWindow, WindowOptions } from './types.ts';

interface StripWindowDependencies {
  appRoot: string;
  /** A window of the shell's own, which the program does not see. */
  createWindow(options: WindowOptions): DesktopWindow;
  messages: Pick<DesktopMessages, 'on'>;
}

export interface StripWindow {
  tell(text: string): void;
  close(): void;
}

/** Opens a strip in a small window of its own, for browsers that do not let it dock. */
export type OpenStripWindow = (file: string, receive: (message: string) => void) => StripWindow;

export function createStripWindows({ appRoot, createWindow, messages }: StripWindowDependencies): OpenStripWindow {
  const open = new Map<DesktopWindow, (message: string) => void>();
  messages.on('strip.tell', ({ window }, message) => open.get(window)?.(String(message)));
  return (file, receive) => {
    const window = createWindow({
      width: 560,
      height: 120,
      title: 'Ferlane',
      preload: join(appRoot, 'src/desktop/page/strip-window.page.js'),
    });
    open.set(window, receive);
    window.on('closed', () => open.delete(window));
    window.loadPage(file).catch(window.destroy);
    return { tell: (text) => window.send('strip.take', text), close: window.destroy };
  };
}
