/** What a feature wrote and what the page shows in its place. */
export interface ShownText {
  source: string;
  output: string;
}

/** The translated text nodes of the page; both texts without the blanks around them. */
export const shownTexts = new WeakMap<Text, ShownText>();

/** The text that a feature wrote into this node, also while another language is shown. */
export function sourceOf(node: Text): string {
  const shown = shownTexts.get(node);
  return shown && shown.output === node.data.trim() ? shown.source : node.data.trim();
}
