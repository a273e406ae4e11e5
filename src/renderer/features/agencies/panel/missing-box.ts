interface Clock {
  now(): number;
  setTimeout(run: () => void, waitMs: number): unknown;
  clearTimeout(timer: unknown): void;
}

interface MissingBoxController {
  show(): void;
  /** Hides the box once it has been in sight long enough to be read. */
  hideSoon(): void;
}

const MINIMUM_MS = 3000;
const SYSTEM_CLOCK: Clock = {
  now: () => Date.now(),
  setTimeout: (run, waitMs) => setTimeout(run, waitMs),
  clearTimeout: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
};

export function createMissingBoxController(
  box: HTMLElement,
  { minVisibleMs = MINIMUM_MS, clock = SYSTEM_CLOCK }: { minVisibleMs?: number; clock?: Clock } = {},
): MissingBoxController {
  let appearedAt = 0;
  let timer: unknown = null;
  const cancel = () => {
    if (timer !== null) clock.clearTimeout(timer);
    timer = null;
  };
  const hide = () => {
    timer = null;
    box.hidden = true;
  };
  return {
    show() {
      cancel();
      if (!box.hidden) return;
      appearedAt = clock.now();
      box.hidden = false;
    },
    hideSoon() {
      cancel();
      if (box.hidden) return;
      const waitMs = appearedAt + minVisibleMs - clock.now();
      if (waitMs > 0) timer = clock.setTimeout(hide, waitMs);
      else hide();
    },
  };
}
