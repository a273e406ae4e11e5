import { element } from '../../runtime/elements.ts';

interface TabListOptions<Name extends string> {
  label: string;
  /** Names the tabs' and the panels' ids: "settings" makes "settings-tab-…" and "settings-panel-…". */
  id: string;
  tabs: Readonly<Record<Name, string>>;
  onShow?(name: Name): void;
}

interface TabList<Name extends string> {
  node: HTMLElement;
  panels: Readonly<Record<Name, HTMLElement>>;
  show(name: Name): void;
}

const STEPS: Partial<Record<string, (current: number, count: number) => number>> = {
  ArrowRight: (current, count) => (current + 1) % count,
  ArrowLeft: (current, count) => (current + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};
// The tabs stand below each other.
STEPS.ArrowDown = STEPS.ArrowRight;
STEPS.ArrowUp = STEPS.ArrowLeft;

/** Tabs in a column, with a panel for each; one panel is open at a time. */
export function createTabList<Name extends string>({ label, id, tabs, onShow }: TabListOptions<Name>): TabList<Name> {
  const entries = (Object.entries(tabs) as [Name, string][]).map(([name, title]) => {
    const tab = element(
      'button',
      {
        type: 'button',
        className: 'tab',
        role: 'tab',
        id: `${id}-tab-${name}`,
        'aria-controls': `${id}-panel-${name}`,
        'aria-selected': 'false',
        tabIndex: -1,
      },
      title,
    );
    const panel = element(
      'section',
      {
        className: `${id}-panel`,
        role: 'tabpanel',
        id: `${id}-panel-${name}`,
        'aria-labelledby': tab.id,
        hidden: true,
      },
      element('h2', {}, title),
    );
    return { name, tab, panel };
  });

  function show(shown: Name): void {
    for (const { name, tab, panel } of entries) {
      const isShown = name === shown;
      tab.classList.toggle('active', isShown);
      tab.setAttribute('aria-selected', String(isShown));
      tab.tabIndex = isShown ? 0 : -1;
      panel.hidden = !isShown;
    }
    onShow?.(shown);
  }

  const node = element(
    'div',
    { className: `${id}-tabs`, role: 'tablist', 'aria-label': label, 'aria-orientation': 'vertical' },
    ...entries.map(({ tab }) => tab),
  );
  for (const { name, tab } of entries) tab.addEventListener('click', () => show(name));
  node.addEventListener('keydown', (event) => {
    const current = entries.findIndex(({ tab }) => tab === event.target);
    const next = current < 0 ? undefined : STEPS[event.key]?.(current, entries.length);
    const chosen = next === undefined ? undefined : entries[next];
    if (!chosen) return;
    event.preventDefault();
    event.stopPropagation();
    show(chosen.name);
    chosen.tab.focus();
  });

  return {
    node,
    panels: Object.fromEntries(entries.map(({ name, panel }) => [name, panel])) as Record<Name, HTMLElement>,
    show,
  };
}
