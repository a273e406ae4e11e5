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

/** The elements whose texts a batch of changes touched, without those inside protected content. */
export function translationRoots(records: readonly MutationRecord[], protectedSelector: string): Set<Element> {
  const roots = new Set<Element>();
  for (const record of records) {
    for (const node of record.type === 'childList' ? record.addedNodes : [record.target]) {
      const root = node instanceof Element ? node : node.parentElement;
      if (root && !root.closest(protectedSelector)) roots.add(root);
    }
  }
  return roots;
}

function isMatching(node: Node, selector: string): node is Element {
  return node instanceof Element && node.matches(selector);
}
