import type { PortalPage, PortalProfile } from '../../../desktop/types.ts';
import { errorText } from '../../../shared/values.ts';
import { loadPage } from './load-page.ts';
import type { BrowserSessionCheck } from './types.ts';

interface Options {
  profile: PortalProfile;
  width: number;
  height: number;
  url(): string;
  /** Looks at the loaded page. */
  judge(page: PortalPage): Promise<BrowserSessionCheck>;
  notLoaded(reason: string): string;
}

/** Looks in a hidden window whether the portal knows the user. Who asks while one check runs gets its answer. */
export function createSessionCheck(options: Options): () => Promise<BrowserSessionCheck> {
  const { profile, url, judge, notLoaded, ...size } = options;
  let running: Promise<BrowserSessionCheck> | null = null;

  const check = async (): Promise<BrowserSessionCheck> => {
    let page: PortalPage | undefined;
    try {
      page = await profile.createPage(size);
      await loadPage(page, url());
      return await judge(page);
    } catch (error) {
      return { configured: false, error: notLoaded(errorText(error)) };
    } finally {
      page?.window.destroy();
    }
  };
  return () => {
    running ??= check().finally(() => {
      running = null;
    });
    return running;
  };
}
