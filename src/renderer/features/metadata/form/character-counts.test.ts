// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { openEditor, photo } from '../editor.fixture.ts';
import { initialize } from './character-counts.ts';

const counter = (field: string) => document.getElementById(`${field}-input-character-count`);
const tooMuch = (field: string) =>
  document.getElementById(`${field}-input`)?.parentElement?.querySelector('.metadata-over-limit')?.textContent;

it.each([
  ['title', 'a'.repeat(200), '(200/200 characters)', ''],
  ['title', `${'a'.repeat(200)}b`, '(201/200 characters)', 'b'],
  ['description', '🍋'.repeat(70), '(70/70 characters)', ''],
  ['description', `${'🍋'.repeat(70)}🍊!`, '(72/70 characters)', '🍊!'],
])('a %s of %s counts %s', (field, text, count, rest) => {
  const stage = openEditor([photo('a.jpg', { [field]: text }), photo('b.jpg')]);
  initialize(stage.context);
  const shown = () => [counter(field)?.textContent, counter(field)?.classList.contains('over-limit'), tooMuch(field)];

  stage.select(0);
  expect(shown()).toEqual([count, rest !== '', rest]);
  stage.select(1);
  expect(shown()[0]).toMatch(/^\(0\//);
  stage.type(`${field}-input`, text);
  expect(shown()).toEqual([count, rest !== '', rest]);
});
