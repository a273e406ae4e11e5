// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { returnFocusToButtons } from './returned-focus.ts';

// Called once for all tests, since its listeners sit on the document and outlast each new button.
returnFocusToButtons();
let button: HTMLButtonElement;

beforeEach(() => {
  document.body.innerHTML = '<button>Test connection</button><input />';
  button = document.querySelector('button') as HTMLButtonElement;
  // The order matters: the focus starts the watch on `disabled`, and the blur leaves the focus on
  // the body before the button rests.
  button.focus();
  button.blur();
  button.disabled = true;
});

async function end(): Promise<Element | null> {
  button.disabled = false;
  // Mutation observers report in a microtask, so by the time this timer fires the focus has been
  // given back.
  await new Promise((resolve) => setTimeout(resolve));
  return document.activeElement;
}

test('a button that rests while it works has the focus again afterwards', async () => {
  expect(await end()).toBe(button);
});

test('who has gone on meanwhile stays where he is', async () => {
  document.querySelector('input')?.focus();
  expect(await end()).toBe(document.querySelector('input'));
});

test('no key is meant for a button that lost the focus long ago', async () => {
  // A key pressed while the body has the focus ends the watch.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  expect(await end()).toBe(document.body);
});
