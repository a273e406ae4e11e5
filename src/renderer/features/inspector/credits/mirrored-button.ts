import { element } from '../../../runtime/elements.ts';

/** A second button that always looks like the first, in its language too, and presses it. */
export function mirrorButton(original: HTMLButtonElement, className: string): HTMLButtonElement {
  const copy = element('button', { type: 'button', className, translate: 'no', onclick: () => original.click() });
  const follow = () => {
    copy.textContent = original.textContent;
    copy.disabled = original.disabled;
    copy.setAttribute('aria-busy', original.getAttribute('aria-busy') ?? 'false');
    copy.dataset.generationError = original.dataset.generationError ?? 'false';
  };
  new MutationObserver(follow).observe(original, {
    attributeFilter: ['disabled', 'aria-busy', 'data-generation-error'],
    childList: true,
    characterData: true,
    subtree: true,
  });
  follow();
  return copy;
}
