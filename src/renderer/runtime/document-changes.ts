/** The elements that a batch of changes added or changed and that match; each once. */
export function addedMatchingElements(records: readonly MutationRecord[], selector: string): Set<Element> {
  const found = new Set<Element>();
  for (const record of records) {
    if (record.type === 'attributes' && isMatching(record.target, selector)) found.add(record.target);
    for (const node of record.addedNodes) {
      if (isMatching(node, selector)) found.add(node);
      if (node instanceof Element) for (const inner of node.querySelectorAll(selector)) found.add(inner);
    }
  }
  return found;
}

function isMatching(node: Node, selector: string): node is Element {
  return node instanceof Element && node.matches(selector);
}
