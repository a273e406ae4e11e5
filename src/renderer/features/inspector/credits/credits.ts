import type { AccountStatus } from '../../../../shared/records/account.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, icon } from '../../../runtime/elements.ts';
import { whenLanguageChanges } from '../../../runtime/page-language.ts';
import { createCreditPopover } from './credit-popover.ts';
import { mirrorButton } from './mirrored-button.ts';

/** Puts the credit balance beside the "Generate metadata" button, and both below the asset's AI settings. */
export function initialize({ api, bindings }: WorkspaceContext): void {
  const generate = document.querySelector<HTMLButtonElement>('.generate-metadata-button');
  const home = generate?.parentElement;
  if (!generate || !home) return;

  const shown = { status: null as AccountStatus | null, isRefreshing: false, hasFailed: false };
  const popover = createCreditPopover(showExpanded);
  const wallet = walletButton();
  const walletCopy = walletButton();
  const wallets = [wallet, walletCopy];
  const generateCopy = mirrorButton(generate, 'button primary ai-settings-generate-button');
  const footer = element('footer', { className: 'ai-settings-generate-footer' });
  document.getElementById('ai-settings-panel')?.append(footer);
  let anchor = wallet;

  function showExpanded(isOpen: boolean): void {
    for (const button of wallets) button.setAttribute('aria-expanded', String(isOpen && button === anchor));
  }

  function render(change: Partial<typeof shown>): void {
    Object.assign(shown, change);
    popover.render(shown, wallets);
  }

  async function refresh(): Promise<void> {
    if (shown.isRefreshing) return;
    render({ isRefreshing: true, hasFailed: false });
    try {
      render({ status: await api.refreshAccount() });
    } catch {
      shown.hasFailed = true;
    }
    render({ isRefreshing: false });
  }

  function press(button: HTMLButtonElement, wasOpen: boolean): void {
    const isClosing = wasOpen && button === anchor;
    popover.close();
    if (isClosing) return;
    anchor = button;
    popover.open(button);
    showExpanded(true);
    void refresh();
  }

  for (const button of wallets) {
    // The press itself closes an open popover before the click arrives.
    let wasOpen = false;
    button.addEventListener('pointerdown', () => {
      wasOpen = popover.isOpen();
    });
    button.addEventListener('click', () => {
      press(button, wasOpen || popover.isOpen());
      wasOpen = false;
    });
  }

  function placeButtons(): void {
    const layout = document.querySelector<HTMLElement>('.app-shell')?.dataset.inspectorLayout;
    const isGenerateFirst = bindings.inspectorPopout || layout === 'ai-workspace';
    footer.replaceChildren(...(isGenerateFirst ? [generateCopy, walletCopy] : [walletCopy, generateCopy]));
    if (isGenerateFirst) generate?.after(wallet);
    else generate?.before(wallet);
    render({});
  }

  window.addEventListener('ferlane:inspector-layout-changing', () => {
    popover.close();
    // The layout moves what stands beside the Generate button.
    home.append(wallet);
  });
  window.addEventListener('ferlane:inspector-layout-changed', placeButtons);
  whenLanguageChanges(() => render({}));
  placeButtons();

  api.onAccountChanged((status) => render({ status, hasFailed: false }));
  api.getAccountStatus().then(
    (status) => render({ status }),
    () => render({ status: null, hasFailed: true }),
  );
}

function walletButton(): HTMLButtonElement {
  return element(
    'button',
    {
      type: 'button',
      className: 'icon-btn inspector-credits-button',
      'aria-haspopup': 'dialog',
      'aria-controls': 'inspector-credits-popover',
      'aria-expanded': 'false',
    },
    icon('wallet'),
  );
}
