/**
 * Keeps callbacks by event name and calls them in the order they were added, handing each the
 * arguments of `fire`.
 */
type Listener = (...args: never[]) => void;

/** Typed events: one set of listeners for each name. */
interface Listeners<Events> {
  /** Answers a function that removes exactly this listener. */
  on<Name extends keyof Events>(name: Name, listener: Events[Name]): () => void;
  fire<Name extends keyof Events>(
    name: Name,
    ...args: Events[Name] extends (...args: infer Args) => void ? Args : never
  ): void;
}

export function createListeners<Events>(): Listeners<Events> {
  const all = new Map<keyof Events, Set<{ listener: Listener }>>();
  return {
    on: (name, listener) => {
      // The wrapper gives each registration its own identity, so a function added twice is removed
      // once at a time.
      const entry = { listener: listener as Listener };
      const entries = all.get(name) ?? new Set();
      all.set(name, entries.add(entry));
      return () => {
        entries.delete(entry);
      };
    },
    fire: (name, ...args) => {
      // The copy fixes who is called, even when a listener adds or removes others meanwhile.
      for (const { listener } of [...(all.get(name) ?? [])]) listener(...(args as unknown as never[]));
    },
  };
}
