/**
 * Long lists travel ahead of the answer they belong to, in parts: a page that had to read an answer of
 * 20,000 assets at once would stand still meanwhile.
 */
export interface ListPart {
  kind: 'items';
  /** Number of the answer, and the field that holds the list; empty when the answer is the list itself. */
  id: number;
  field: string;
  items: unknown[];
}

const partLength = 150;
const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > 2 * partLength;

/** Answers the value without its long lists, and those in parts. */
export function takeLongLists(id: number, value: unknown): { rest: unknown; parts: ListPart[] } {
  if (isLong(value)) return { rest: [], parts: partsOf(id, '', value) };
  if (!isPlainRecord(value)) return { rest: value, parts: [] };
  const rest = { ...value };
  const parts: ListPart[] = [];
  for (const [field, list] of Object.entries(value)) {
    if (!isLong(list) || field === '') continue;
    rest[field] = [];
    parts.push(...partsOf(id, field, list));
  }
  return { rest, parts };
}

/** The page's side: keeps the parts until their answer comes. */
export function createListCollector() {
  const lists = new Map<number, Map<string, unknown[]>>();
  return {
    add: ({ id, field, items }: ListPart) => {
      const fields = lists.get(id) ?? new Map<string, unknown[]>();
      lists.set(id, fields);
      const list = fields.get(field) ?? [];
      fields.set(field, list);
      list.push(...items);
    },
    /** Their answer has become an error. */
    forget: (id: number) => {
      lists.delete(id);
    },
    /** Puts the lists back where they were taken from. */
    complete: (id: number, value: unknown): unknown => {
      const fields = lists.get(id);
      lists.delete(id);
      return fields?.get('') ?? (fields ? Object.assign(value as object, Object.fromEntries(fields)) : value);
    },
  };
}

function partsOf(id: number, field: string, list: unknown[]): ListPart[] {
  const parts: ListPart[] = [];
  for (let from = 0; from < list.length; from += partLength) {
    parts.push({ kind: 'items', id, field, items: list.slice(from, from + partLength) });
  }
  return parts;
}

function isPlainRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}
