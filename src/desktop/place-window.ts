import type { BrowserPage } from './browser/browser-page.ts';
import type { ProtocolSession } from './browser/protocol.ts';
import type { Display, Rectangle, WindowOptions } from './types.ts';

/** Gives a new window its size and place: where it asks to stand, else in the middle of the main display. */
export async function placeWindow(page: BrowserPage, options: WindowOptions, over?: Rectangle): Promise<void> {
  const displays = await readDisplays(page.session);
  const area = over ?? displays.find(({ primary }) => primary)?.workArea;
  await page.setBounds(area ? placed(options, area, over ? undefined : area) : options);
  if (options.fullScreen) await page.setState('fullscreen');
}

export async function readDisplays(session: ProtocolSession): Promise<Display[]> {
  const { screenInfos } = await session.send('Emulation.getScreenInfos');
  return screenInfos.map((screen, index) => ({
    id: Number(screen.id) || index + 1,
    primary: screen.isPrimary,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
  }));
}

/** Centred over `area`, and no larger than `limit`. */
export function placed(options: WindowOptions, area: Rectangle, limit?: Rectangle): Rectangle {
  const width = Math.min(options.width, limit?.width ?? options.width);
  const height = Math.min(options.height, limit?.height ?? options.height);
  return {
    x: options.x ?? area.x + (area.width - width) / 2,
    y: options.y ?? area.y + (area.height - height) / 2,
    width,
    height,
  };
}
