import type { Desktop, DesktopWindow } from '../../desktop/types.ts';
import type { Handlers } from '../../shared/bridge/method.ts';
import type { updateBridge } from '../../shared/bridge/update.ts';
import type { UpdateState, UpdateStatus } from '../../shared/records/update.ts';
import { PATIENCE_MS } from '../features/account/account-service.ts';
import { type Caller, isFromPage } from '../ipc/caller.ts';
import { pause } from '../platform/pause.ts';
import { openSmallWindow, pageUrl } from '../windows/small-window.ts';
import type { UpdateService } from './update-service.ts';

interface Dependencies extends Pick<Desktop, 'app' | 'windows' | 'messages'> {
  appRoot: string;
  service: UpdateService;
  getLanguage?(): string;
}

/** The first decision of start-up: whether this version may run. */
export interface UpdateGate {
  /**
   * Answers at once when there is nothing to offer, else when the user has put the update off. `blocked` ends
   * start-up: the update window stays. Once the program is quitting there is no answer any more.
   */
  run(): Promise<{ blocked: boolean }>;
}

const silence = () => pause(PATIENCE_MS).then(() => ({ status: 'silent' }));

export function createUpdateGate(dependencies: Dependencies): UpdateGate {
  const { app, messages, appRoot, service, getLanguage = () => 'en' } = dependencies;
  let updateWindow: DesktopWindow | null = null;
  let isRequired = false;
  let isQuitting = false;
  let goOn = () => {};

  app.on('before-quit', () => {
    isQuitting = true;
  });
  const withLanguage = (state: UpdateState): UpdateStatus => ({ ...state, language: getLanguage() || 'en' });
  service.onChange((state) => updateWindow?.send('onChange', withLanguage(state)));
  serve(messages, pageUrl(appRoot, 'updates'), {
    state: () => withLanguage(service.getState()),
    download: async () => withLanguage(await service.startDownload()),
    install: async () => withLanguage(await service.install()),
    later: () => {
      if (!isRequired) goOn();
      return !isRequired;
    },
    quit: () => app.quit(),
  });

  const showWindow = () => {
    const window = openSmallWindow(dependencies, {
      page: 'updates',
      preload: 'preload-update.js',
      height: 640,
      title: 'Ferlane — Update',
    });
    window.on('closed', () => {
      updateWindow = null;
      if (isRequired) app.quit();
      else goOn();
    });
    updateWindow = window;
  };

  /** Start-up must not go on with what quitting closes. */
  const answer = (blocked: boolean) => (isQuitting ? new Promise<never>(() => {}) : Promise.resolve({ blocked }));

  return {
    run: async () => {
      // What a slower answer has to offer is there at the next start.
      const { status } = await Promise.race([service.check(), silence()]);
      if (isQuitting || (status !== 'required' && status !== 'available')) return answer(false);
      isRequired = status === 'required';
      showWindow();
      if (isRequired) return answer(true);
      await new Promise<void>((resolve) => {
        goOn = resolve;
      });
      updateWindow?.destroy();
      return answer(false);
    },
  };
}

function serve(
  messages: Desktop['messages'],
  page: string,
  handlers: Handlers<(typeof updateBridge)['update'], Caller>,
): void {
  for (const [name, handler] of Object.entries(handlers)) {
    messages.handle(name, (caller) => {
      if (!isFromPage(caller, page)) throw new Error('Invalid update request.');
      return handler(caller);
    });
  }
}
