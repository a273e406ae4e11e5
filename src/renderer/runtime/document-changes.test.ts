// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { addedMatchingElements } from './document-changes.ts';
import { element } from './elements.ts';

/** The records that a change of the element causes. */
function changes(host: HTMLElement, change: () => void): MutationRecord[] {
  // The callback can stay empty: `takeRecords` empties the queue right after the change, before
  // the observer would be called.
  const observer = new MutationObserver(() => {});
  observer.observe(host, { childList: true, subtree: true, attributes: true, characterData: true });
  change();
  return observer.takeRecords();
}

test('an element that was added and changed in one batch is reported once, inner ones too', () => {
  const host = element('div');
  const inner = element('i', { className: 'card' });
  const outer = element('p', { className: 'card' }, inner, 'text');
  const records = changes(host, () => {
    host.append(outer, 'text');
    outer.title = 'changed';
  });
  // `outer` comes up twice, as an added node and through its changed `title`, but the set keeps it
  // once. Order counts here: an added node goes in before the matches inside it.
  expect([...addedMatchingElements(records, '.card')]).toEqual([outer, inner]);
});
