import type { DesktopApp, DesktopWindow } from '../../desktop/types.ts';
import { startAgain } from './start-again.ts';

interface Dependencies {
  app: Pick<DesktopApp, 'requestSingleInstanceLock' | 'on' | 'quit' | 'focus'>;
  isShuttingDown(): boolean;
  /** The program's own windows. */
  getWindows(): DesktopWindow[];
  /** Opens a window when there is none to bring forward. */
  activate(): void;
}

/**
 * One instance for each profile. A later launch ends at once and brings a window of this one forward,
 * as soon as `ready` was called; launches before that count as one. A program that is quitting starts again.
 */
export function claimSingleInstance(dependencies: Dependencies): { primary: boolean; ready(): void } {
  const { app, isShuttingDown, getWindows, activate } = dependencies;
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return { primary: false, ready: () => {} };
  }
  let isReady = false;
  let isPending = false;

  const bringForward = () => {
    const windows = getWindows().filter((window) => !window.isDestroyed());
    const window = windows.find((open) => !open.url().includes('inspector=')) ?? windows[0];
    if (!window) return activate();
    if (window.isMinimized()) window.restore();
    if (!window.isVisible()) window.show();
    app.focus();
    window.focus();
  };
  app.on('second-instance', () => {
    // Quitting may take a while, when many files are still to be written.
    if (isShuttingDown()) startAgain();
    else if (isReady) bringForward();
    else isPending = true;
  });

  return {
    primary: true,
    ready: () => {
      isReady = true;
      if (isPending) bringForward();
      isPending = false;
    },
  };
}
