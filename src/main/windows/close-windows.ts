import type { DesktopWindow } from '../../desktop/types.ts';
import { settledWithin } from '../platform/settled-within.ts';

const LIMIT_MS = 5000;

export type ClosableWindow = Pick<DesktopWindow, 'on' | 'close' | 'destroy'>;

/**
 * Their pages save what is still being typed; a page that does not let its window go has lost its say. The last
 * messages are then still on their way to the services, until the next turn.
 */
export async function closeWindows(windows: ClosableWindow[]): Promise<void> {
  const closed = windows.map((window) => new Promise<void>((resolve) => void window.on('closed', resolve)));
  for (const window of windows) window.close();
  await settledWithin(closed, LIMIT_MS);
  for (const window of windows) window.destroy();
}
