import type { DeliveryStatus } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { MULTIPLE_VALUES } from '../../inspector/selection/mixed-marks.ts';
import { UPLOAD_FAILED } from '../pending-status.ts';

/** What a row shows of the selected assets at its agency. */
export interface RowFacts {
  /** Their place in the page's list of agencies, which other features find the controls by. */
  index: number;
  /** Null when the assets differ. */
  status: DeliveryStatus | null;
  /** The statuses to choose from. */
  choices: readonly DeliveryStatus[];
  isTicked: boolean;
  /** Some of the assets are ticked. */
  isPartlyTicked: boolean;
  /** What stands in the way, in the tooltip of both controls. */
  reason: string;
  isTickLocked: boolean;
  isStatusLocked: boolean;
  /** The last upload has failed, which is said instead of the status. */
  hasFailed: boolean;
  /** Why, where it is one asset. */
  failure: string;
}

export interface AgencyRow {
  element: HTMLElement;
  show(facts: RowFacts): void;
}

interface RowEvents {
  onTick(isTicked: boolean): void;
  onStatus(status: DeliveryStatus): void;
  /** The pointer or the keyboard has come to the row, or left it. */
  onEnter(): void;
  onLeave(): void;
}

/** One line of the list: tick, name, dot and status. It stays while its facts change, so nothing in use is lost. */
export function createAgencyRow(agency: string, { onTick, onStatus, onEnter, onLeave }: RowEvents): AgencyRow {
  const tick = element('input', {
    type: 'checkbox',
    'aria-label': ui`Select ${agency} for upload`,
    onchange: () => onTick(tick.checked),
  });
  const dot = element('span', { className: 'agency-dot' });
  const failure = element('p', { className: 'agency-failure' });
  const select = element('select', {
    'aria-label': ui`${agency} delivery status`,
    onchange: () => onStatus(select.value as DeliveryStatus),
  });
  const row = element(
    'div',
    { className: 'agency-row', onpointerenter: onEnter, onpointerleave: onLeave },
    element('label', { className: 'check' }, tick, ownWords(agency, 'agency-name')),
    dot,
    select,
    failure,
  );
  row.addEventListener('focusin', onEnter);
  row.addEventListener('focusout', onLeave);

  function explain(control: HTMLElement, reason: string): void {
    control.title = reason;
    if (reason) control.dataset.blockReason = reason;
    else {
      control.removeAttribute('title');
      delete control.dataset.blockReason;
    }
  }

  return {
    element: row,
    show(facts) {
      const { index, status, choices, reason } = facts;
      tick.dataset.uploadAgency = String(index);
      select.dataset.agency = String(index);
      tick.checked = facts.isTicked;
      tick.indeterminate = facts.isPartlyTicked;
      tick.disabled = facts.isTickLocked;
      select.disabled = facts.isStatusLocked;
      explain(tick, reason);
      explain(select, reason);
      offer(select, status, choices, facts.hasFailed);
      const state = facts.hasFailed ? 'upload-failed' : (status?.toLowerCase().replaceAll(' ', '-') ?? '');
      dot.className = `agency-dot ${state}`;
      setText(failure, facts.failure);
      failure.title = facts.failure;
      failure.hidden = !facts.failure;
    },
  };
}

/** A status that nobody can choose is offered for as long as it is shown. */
function offer(
  select: HTMLSelectElement,
  status: DeliveryStatus | null,
  choices: readonly DeliveryStatus[],
  hasFailed: boolean,
): void {
  const shown = status ?? MULTIPLE_VALUES;
  const isChoice = status !== null && choices.includes(status);
  const values = isChoice ? choices : [shown, ...choices];
  const offered = [...values, hasFailed && shown].join();
  if (select.dataset.offered !== offered) {
    select.dataset.offered = offered;
    const labels = new Map<string, string>([[MULTIPLE_VALUES, ui('Multiple values')]]);
    if (hasFailed && status) labels.set(status, UPLOAD_FAILED);
    const options = values.map((value) =>
      element('option', { value, disabled: !isChoice && value === shown }, labels.get(value) ?? value),
    );
    select.replaceChildren(...options);
  }
  select.value = shown;
}
