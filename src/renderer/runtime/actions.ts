/*
 * Keeps the current implementation of each action in a map, and gives callers a fixed entry that
 * looks it up at the moment of the call. `define` has to come first for a name; `extend` then
 * wraps what is current, and `setBase` replaces the whole chain.
 */
import type { ActionRegistry, WorkspaceActions } from './context.ts';

type Name = keyof WorkspaceActions;
type AnyAction = (...args: never[]) => void;

/** An empty registry. What `define` answers stays valid: each call of it runs the newest implementation. */
export function createActions(): ActionRegistry {
  const current = new Map<Name, AnyAction>();

  const implementation = (name: Name): AnyAction => {
    const action = current.get(name);
    if (!action) throw new Error(`Unknown action: ${name}`);
    return action;
  };

  const registry = {
    define(name: Name, base: AnyAction): AnyAction {
      if (current.has(name)) throw new Error(`Action already defined: ${name}`);
      current.set(name, base);
      const entry = function (this: unknown, ...args: never[]) {
        return implementation(name).apply(this, args);
      };
      // The entry also becomes a member of the registry, which makes `actions.renderGrid()` work.
      return Object.assign(registry, { [name]: entry })[name] as AnyAction;
    },
    extend(name: Name, make: (previous: AnyAction) => AnyAction): void {
      // The map is changed after the check, so a `make` that throws or answers no function leaves
      // the action as it was.
      const next: unknown = make(implementation(name));
      if (typeof next !== 'function') throw new TypeError(`Invalid extension: ${name}`);
      current.set(name, next as AnyAction);
    },
    setBase(name: Name, base: AnyAction): void {
      // Called for its error alone, when the name is not defined.
      implementation(name);
      current.set(name, base);
    },
  } as Record<string, unknown>;
  return registry as unknown as ActionRegistry;
}
