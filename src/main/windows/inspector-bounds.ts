import type { Display, Rectangle } from '../../desktop/types.ts';

/** At the right edge of the second display, when there is one, else of the only one. */
export function inspectorBounds(displays: Display[]): Rectangle {
  const display = displays.find(({ primary }) => !primary) ?? displays[0];
  const area = display?.workArea ?? { x: 0, y: 0, width: 1280, height: 800 };
  const width = Math.min(620, Math.max(420, area.width - 40));
  return { x: area.x + area.width - width - 20, y: area.y + 30, width, height: Math.max(600, area.height - 60) };
}
