import type { BrowserPage } from './browser/browser-page.ts';
import type { ProtocolSession } from './browser/protocol.ts';
import type { Display, Rectangle, WindowOptions } from './types.ts';

type Size = Pick<Rectangle, 'width' | 'height'>;

/** On Linux the desktop adds the title bar to a window's height. */
const titleBarHeight = process.platform === 'linux' ? 40 : 0;

/** Gives a new window its size and place: where it asks to stand, else in the middle of the main display. */
export async function placeWindow(page: BrowserPage, options: WindowOptions): Promise<void> {
  const displays = await readDisplays(page.session);
  const { x = 0, y = 0, width, height } = displays.find(({ primary }) => primary)?.workArea ?? options;
  const area = { x, y: y + titleBarHeight, width, height: height - titleBarHeight };
  await page.setBounds(placed(options, area, area));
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
export function placed(options: Partial<Rectangle> & Size, area: Rectangle, limit: Size = options): Rectangle {
  const width = Math.min(options.width, limit.width);
  const height = Math.min(options.height, limit.height);
  return {
    x: options.x ?? area.x + (area.width - width) / 2,
    y: options.y ?? area.y + (area.height - height) / 2,
    width,
    height,
  };
}
