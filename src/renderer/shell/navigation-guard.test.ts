// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from 'vitest';
import { element } from '../runtime/elements.ts';
import { initialize } from './navigation-guard.ts';

// The listeners sit on the document, so they outlast the body's content, which the link test
// replaces for each row.
beforeAll(() => initialize());

// A scheme decides, in either case of letters; a fragment and a relative address have none.
test.each([
  ['https://agency.example/', true],
  ['MAILTO:a@b.example', true],
  ['#settings', false],
  ['help.html', false],
])('a link to %s leaves the page: %s', (href, leaves) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // The click lands on an element within the link, so the link has to be found from its target
  // upwards.
  const inner = element('b', {}, 'More');
  document.body.replaceChildren(element('a', { href }, inner));
  // The test page itself must not follow the others.
  document.body.addEventListener('click', (event) => !leaves && event.preventDefault(), { once: true });
  inner.click();
  expect(open.mock.calls.map(([address]) => address)).toEqual(leaves ? [href] : []);
  open.mockRestore();
});

test('files from the desktop and photographs are refused where nothing takes them, dragged words are not', () => {
  const drop = (types: string[]) => {
    // Without `cancelable`, `defaultPrevented` would stay false even for a refused drop.
    const event = new Event('drop', { bubbles: true, cancelable: true });
    Object.assign(event, { dataTransfer: { types, dropEffect: 'copy' } });
    document.body.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect(drop(['Files'])).toBe(true);
  // One refused type is enough, even with plain text beside it.
  expect(drop(['application/x-asset-paths', 'text/plain'])).toBe(true);
  expect(drop(['text/plain'])).toBe(false);
});
