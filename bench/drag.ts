import type { Locator, Page } from 'playwright-core';

/** How long the page may take to begin the drag. */
const PATIENCE_MS = 2000;

/**
 * Drags one element onto another. Playwright's `dragTo` forgets a drag that a busy page begins late; the page
 * then waits for its end for ever, deaf to the mouse.
 */
export async function drag(page: Page, from: Locator, to: Locator): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const mouse = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number, y: number) =>
    session.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons: 1, clickCount: 1 });
  try {
    const end = await middleOf(to);
    const start = await middleOf(from);
    const dropped = new Promise<void>((resolve) => {
      session.once('Input.dragIntercepted', async ({ data }) => {
        for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
          await session.send('Input.dispatchDragEvent', { type, ...end, data });
        }
        resolve();
      });
      setTimeout(resolve, PATIENCE_MS);
    });
    await session.send('Input.setInterceptDrags', { enabled: true });
    await mouse('mousePressed', start.x, start.y);
    await mouse('mouseMoved', start.x + 9, start.y + 9);
    await dropped;
    await mouse('mouseReleased', end.x, end.y);
  } finally {
    await session.detach();
  }
}

async function middleOf(element: Locator): Promise<{ x: number; y: number }> {
  await element.scrollIntoViewIfNeeded();
  const box = await element.boundingBox();
  if (!box) throw new Error('What is to be dragged is not shown.');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}
