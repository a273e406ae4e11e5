import type { AccountStatus } from '../../../../shared/records/account.ts';
import { translateAccountText } from '../../../../shared/translation/account-texts.ts';
import { element } from '../../../runtime/elements.ts';
import { creditBalance, creditText } from './credit-balance.ts';

const EDGE = 12;
const GAP = 8;

interface CreditsShown {
  status: AccountStatus | null;
  isRefreshing: boolean;
  hasFailed: boolean;
}

interface CreditPopover {
  node: HTMLElement;
  isOpen(): boolean;
  open(anchor: HTMLElement): void;
  close(): void;
  /** Shows the balances, and names the buttons, in the page's language. */
  render(shown: CreditsShown, buttons: readonly HTMLElement[]): void;
}

/** The available credits and what they consist of, over the page beside the button that opened it. */
export function createCreditPopover(onToggle: (isOpen: boolean) => void): CreditPopover {
  const heading = element('h3');
  const total = element('output', { className: 'inspector-credits-total' });
  const plan = amountRow();
  const packages = amountRow();
  const other = amountRow();
  other.row.hidden = true;
  const message = element('p', { className: 'inspector-credits-status', role: 'status', hidden: true });
  const node = element(
    'div',
    { id: 'inspector-credits-popover', className: 'popover', role: 'dialog', popover: 'auto', translate: 'no' },
    heading,
    total,
    element('dl', {}, plan.row, packages.row, other.row),
    message,
  );
  document.body.append(node);
  let anchor: HTMLElement | null = null;

  const isOpen = () => node.matches(':popover-open');
  const close = () => {
    if (isOpen()) node.hidePopover();
  };

  function place(): void {
    if (!anchor || !isOpen()) return;
    const button = anchor.getBoundingClientRect();
    const { width, height } = node.getBoundingClientRect();
    const left = Math.max(EDGE, Math.min(button.right - width, window.innerWidth - width - EDGE));
    const below = button.bottom + GAP;
    const hasRoom = below + height <= window.innerHeight - EDGE;
    const top = hasRoom ? below : Math.max(EDGE, button.top - height - GAP);
    Object.assign(node.style, { left: `${left}px`, top: `${top}px` });
  }

  node.addEventListener('toggle', () => onToggle(isOpen()));
  window.addEventListener('resize', place);
  // It would stay behind while its button moves away.
  document.addEventListener('scroll', close, true);

  return {
    node,
    isOpen,
    close,
    open(button) {
      anchor = button;
      node.showPopover();
      place();
    },
    render({ status, isRefreshing, hasFailed }, buttons) {
      const language = document.documentElement.lang || 'en';
      const translate = (text: string) => translateAccountText(text, language);
      const title = translate('Available credits');
      for (const button of buttons) Object.assign(button, { title, ariaLabel: title });
      node.setAttribute('aria-label', title);
      heading.textContent = title;

      const balance = creditBalance(status);
      total.textContent = creditText(balance?.total, language);
      plan.show(translate('Plan credits'), creditText(balance?.plan, language));
      packages.show(translate('Package credits'), creditText(balance?.package, language));
      other.show(translate('Other credits'), creditText(balance?.other, language));
      other.row.hidden = !balance?.other;

      const isUnknown = hasFailed || !balance;
      const text = isRefreshing ? 'Refreshing credits…' : isUnknown ? 'Credits unavailable. Please retry.' : '';
      message.textContent = translate(text);
      message.hidden = !text;
      node.setAttribute('aria-busy', String(isRefreshing));
      place();
    },
  };
}

function amountRow() {
  const label = element('dt');
  const amount = element('dd', { className: 'inspector-credits-amount' });
  const show = (name: string, text: string) => {
    label.textContent = name;
    amount.textContent = text;
  };
  return { row: element('div', {}, label, amount), show };
}
