/**
 * One record over the page's parts, which come into being one after another and need each other. Every
 * member is looked up when it is used: never destructure the record.
 */
interface LiveParts<All extends object> {
  live: All;
  /** From now on this part answers for its members; of two parts with one name the later one. */
  add<Part extends Partial<All>>(part: Part): Part;
}

export function createLiveParts<All extends object>(): LiveParts<All> {
  const parts: object[] = [];
  /** Filters ask for a few members a hundred thousand times. */
  const found = new Map<PropertyKey, object>();
  const partWith = (name: PropertyKey) => {
    const part = found.get(name) ?? parts.find((candidate) => name in candidate);
    if (part) found.set(name, part);
    return part;
  };
  const live = new Proxy({} as All, {
    get(_, name) {
      const part = partWith(name);
      if (!part) throw new Error(`The page has no part yet that offers ${String(name)}`);
      return Reflect.get(part, name);
    },
    set(_, name, value) {
      const part = partWith(name);
      return part !== undefined && Reflect.set(part, name, value);
    },
    has: (_, name) => partWith(name) !== undefined,
  });
  return {
    live,
    add(part) {
      parts.unshift(part);
      found.clear();
      return part;
    },
  };
}
