import { element } from '../../../runtime/elements.ts';

const MARGIN = 8;

interface RequirementTooltip {
  show(anchor: HTMLElement, lines: readonly string[]): void;
  hide(): void;
}

/** One box for all flags, above the flag that it explains, or below where there is no room. */
export function createRequirementTooltip(): RequirementTooltip {
  const box = element('div', { className: 'requirement-tooltip', role: 'tooltip', popover: 'manual' });
  document.body.append(box);

  function place(anchor: HTMLElement): void {
    const flag = anchor.getBoundingClientRect();
    const { offsetWidth: width, offsetHeight: height } = box;
    const above = flag.top - height - MARGIN;
    const top = above < MARGIN ? flag.bottom + MARGIN : above;
    box.style.left = `${within(flag.left, window.innerWidth - width)}px`;
    box.style.top = `${within(top, window.innerHeight - height)}px`;
  }

  return {
    show(anchor, lines) {
      box.replaceChildren(...lines.map((line) => element('p', {}, line)));
      box.showPopover();
      place(anchor);
    },
    hide: () => box.hidePopover(),
  };
}

function within(position: number, end: number): number {
  return Math.max(MARGIN, Math.min(position, end - MARGIN));
}
