/**
 * Puts these nodes first among the parent's children, in this order, and moves only what stands
 * elsewhere: a moved video stops and a moved field loses the focus. What follows them stays.
 */
export function placeChildren(parent: Element, nodes: readonly Element[]): void {
  let next = parent.firstChild;
  for (const node of nodes) {
    if (node === next) next = next.nextSibling;
    else moveBefore(parent, node, next);
  }
}

/** Removes every child after the first `count`. */
export function removeAfter(parent: Element, count: number): void {
  while (parent.childNodes.length > count) parent.lastChild?.remove();
}

/** Newer browsers move a node without interrupting what plays or has the focus in it. */
export function moveBefore(parent: Element, node: Element, next: Node | null): void {
  const { moveBefore: move } = parent as Element & { moveBefore?: (node: Node, next: Node | null) => void };
  if (move && node.isConnected && parent.isConnected) move.call(parent, node, next);
  else parent.insertBefore(node, next);
}
