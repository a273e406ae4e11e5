import type { WindowNotice } from '../wire.ts';

const restMs = 150;
/** Whoever writes need not be reported with each key. */
const keyPauseMs = 500;

/** Reports what the user does to the window, and keeps the page from opening windows or dropped files. */
export function watchWindow(tell: (event: WindowNotice) => void): void {
  window.addEventListener('focus', () => tell({ type: 'focus' }));
  window.addEventListener('blur', () => tell({ type: 'blur' }));
  document.addEventListener('visibilitychange', () => tell({ type: document.hidden ? 'hidden' : 'shown' }));
  matchMedia('(display-mode: fullscreen)').addEventListener('change', ({ matches }) =>
    tell({ type: 'fullscreen', on: matches }),
  );
  reportSize(tell);
  reportKeys(tell);
  reportOpenRequests(tell);
  refuseDrops();
  tell({ type: 'started' });
  if (document.hasFocus()) tell({ type: 'focus' });
}

function reportSize(tell: (event: WindowNotice) => void): void {
  let timer = 0;
  window.addEventListener('resize', () => {
    clearTimeout(timer);
    timer = window.setTimeout(
      () => tell({ type: 'resized', width: window.outerWidth, height: window.outerHeight }),
      restMs,
    );
  });
}

function reportKeys(tell: (event: WindowNotice) => void): void {
  let last = Number.NEGATIVE_INFINITY;
  const report = ({ timeStamp }: Event) => {
    if (timeStamp < last + keyPauseMs) return;
    last = timeStamp;
    tell({ type: 'key' });
  };
  window.addEventListener('keydown', report, true);
}

/** New windows are the program's business: it hears of every wish and decides. */
function reportOpenRequests(tell: (event: WindowNotice) => void): void {
  const ask = (address: string | URL | undefined) =>
    tell({ type: 'open', url: new URL(address ?? '', location.href).href });
  window.open = (address) => {
    ask(address);
    return null;
  };
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented) return;
    const opensWindow =
      event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey || link.target === '_blank';
    if (!opensWindow) return;
    event.preventDefault();
    ask(link.href);
  };
  window.addEventListener('click', onClick);
  window.addEventListener('auxclick', onClick);
}

/** A file dropped beside a drop field would replace the page. */
function refuseDrops(): void {
  for (const name of ['dragover', 'drop'] as const) {
    window.addEventListener(name, (event) => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}
