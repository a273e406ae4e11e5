import type { PageLink } from '../../shared/bridge/page.ts';

/** Gives the strip, in a window of its own, the two ends that it has when it is docked. */
declare const desktopLink: PageLink;

const page = globalThis as { ferlaneStripTell?: (message: string) => void; ferlaneStripTake?: (text: string) => void };
page.ferlaneStripTell = (message) => desktopLink.notify('strip.tell', [message]);
desktopLink.subscribe('strip.take', (text: string) => page.ferlaneStripTake?.(text));
