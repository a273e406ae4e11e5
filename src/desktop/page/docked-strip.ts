/** A page that stands in the place of the browser's developer tools, docked above the page of a site. */

interface StripLink {
  tell(message: string): void;
  on(listener: (text: string) => void): void;
}

interface DockedGlobals {
  /** The browser's own end of its developer tools. */
  DevToolsHost?: { sendMessageToEmbedder(message: string): void };
  /** What the browser calls in its developer tools, and the names that the shell calls. */
  DevToolsAPI?: unknown;
  InspectorFrontendAPI?: unknown;
  ferlaneStripTell?: (message: string) => void;
  ferlaneStripTake?: (text: string) => void;
}

/** Gives the site all that lies below the strip, and connects the strip with the program. */
export function dockStrip(height: number): StripLink {
  const browser = globalThis as DockedGlobals;
  let id = 0;
  const ask = (method: string, ...params: unknown[]) =>
    browser.DevToolsHost?.sendMessageToEmbedder(JSON.stringify({ id: ++id, method, params }));
  const layOut = () => {
    const below = { x: 0, y: height, width: innerWidth, height: Math.max(0, innerHeight - height) };
    ask('setInspectedPageBounds', below);
  };
  // The browser calls functions of its own tools; none of them matters here.
  const everyFunction = new Proxy({}, { get: () => () => {} });
  browser.DevToolsAPI = everyFunction;
  browser.InspectorFrontendAPI = everyFunction;
  // Without it the site's page is 250 pixels too narrow.
  ask('setPreference', 'currentDockState', '"bottom"');
  ask('loadCompleted');
  ask('setIsDocked', true);
  layOut();
  addEventListener('resize', layOut);
  requestAnimationFrame(() => requestAnimationFrame(layOut));
  return {
    tell: (message) => browser.ferlaneStripTell?.(message),
    on: (listener) => {
      browser.ferlaneStripTake = listener;
      browser.ferlaneStripTell?.('ready');
    },
  };
}
