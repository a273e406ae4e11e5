/*
 * Checks how the implementations of an action are layered: the order in which they run, what a new
 * base removes, and that a refused call leaves the registry as it was. Each test builds its own
 * registry, so none depends on another.
 */
import { expect, test, vi } from 'vitest';
import { createActions } from './actions.ts';

test('the newest implementation runs first, also through an entry kept from before', () => {
  const order: string[] = [];
  const actions = createActions();
  const entry = actions.define('setViewMode', (index) => void order.push(`base ${index}`));
  actions.extend('setViewMode', (previous) => (index, render) => {
    order.push('first extension');
    previous(index, render);
  });
  actions.extend('setViewMode', (previous) => (index, render) => {
    order.push('second extension');
    // The raised index shows that arguments pass from layer to layer: 1 becomes 2 before the base
    // records it.
    previous(index + 1, render);
  });

  entry(1, true);

  expect(order).toEqual(['second extension', 'first extension', 'base 2']);
  // Extending replaces what the entry looks up, not the entry itself.
  expect(actions.setViewMode).toBe(entry);
});

test('a new base drops the extensions made before it, and keeps those made after', () => {
  const dropped = vi.fn();
  const kept = vi.fn();
  const actions = createActions();
  actions.define('renderGrid', () => {});
  // This extension ignores what came before it, so it would certainly be called if it were still
  // in the chain.
  actions.extend('renderGrid', () => dropped);
  actions.setBase('renderGrid', () => {});
  actions.extend('renderGrid', (previous) => () => {
    kept();
    previous();
  });

  actions.renderGrid();

  expect(dropped).not.toHaveBeenCalled();
  expect(kept).toHaveBeenCalledOnce();
});

test('mistakes in the page’s composition are named, and change nothing', () => {
  const actions = createActions();
  const base = vi.fn();
  actions.define('renderGrid', base);

  expect(() => actions.define('renderGrid', () => {})).toThrow('Action already defined: renderGrid');
  expect(() => actions.extend('renderAgencies', (previous) => previous)).toThrow('Unknown action: renderAgencies');
  expect(() => actions.setBase('renderAgencies', () => {})).toThrow('Unknown action: renderAgencies');
  // The cast gets a value past the types that is refused at run time.
  expect(() => actions.extend('renderGrid', () => null as never)).toThrow('Invalid extension: renderGrid');
  // The first base still runs, so neither the second definition nor the invalid extension has
  // taken its place.
  actions.renderGrid();
  expect(base).toHaveBeenCalledOnce();
});
