/** Shows the panel that belongs to the pressed tab: the tab "delivery" has the panel `delivery-panel`. */
export function connectInspectorTabs(inspector: HTMLElement, onShown: () => void): void {
  // One listener on the bar serves its tabs: `closest` finds the tab even when the press lands on
  // an element inside it, and a press between tabs ends before `onShown`.
  inspector.querySelector('.workspace-tabs')?.addEventListener('click', ({ target }) => {
    const tab = target instanceof Element ? target.closest<HTMLElement>('[data-tab]') : null;
    if (!tab) return;
    showTab(inspector, tab);
    onShown();
  });
  // The tab marked active in the markup passes through `showTab` too, so `aria-selected` and the
  // panel agree with it from the start.
  const shown = inspector.querySelector<HTMLElement>('[data-tab].active');
  if (shown) showTab(inspector, shown);
}

function showTab(inspector: HTMLElement, chosen: HTMLElement): void {
  for (const tab of inspector.querySelectorAll<HTMLElement>('[data-tab]')) {
    tab.classList.toggle('active', tab === chosen);
    tab.setAttribute('aria-selected', String(tab === chosen));
  }
  for (const panel of inspector.querySelectorAll('.tab-panel')) {
    panel.classList.toggle('active', panel.id === `${chosen.dataset.tab}-panel`);
  }
}
