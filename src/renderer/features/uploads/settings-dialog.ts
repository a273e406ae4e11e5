/*
 * Builds the upload settings dialog once and moves values between its fields, the stored
 * preference and a copy held in the closure. Opening loads the preference and fills the fields;
 * submitting checks the numbers, saves, and renews the copy after the save has succeeded. The page
 * reads that copy through `settings()`, and can also hand in a stored value through `apply`
 * without showing the dialog.
 */
import type { UploadSettings } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { reasonOf } from './entry-texts.ts';
import { createPriorityList } from './priority-list.ts';
import { defaultSettings, mergeAgencyOrder, normalizeSettings, SETTINGS_KEY } from './upload-settings.ts';

type Context = Pick<WorkspaceContext, 'api' | 'bindings' | 'state'>;

/** The dialog "Upload settings", and the page's copy of what it stores; `whenSaved` follows each change. */
export function createSettingsDialog({ api, bindings, state }: Context, whenSaved: () => void) {
  const { agencyNames, showMoveToast } = bindings;
  // Defaults hold until `apply` or a successful save replaces them, so `settings()` has an answer
  // from the start.
  let settings = defaultSettings(agencyNames);

  // The limits guide the browser's number field but do not stop a submit, because the form sets
  // `noValidate`; `refusalOf` does the checking.
  const numberField = (label: string, limits: { min: string; max: string; step: string }, autofocus = false) => {
    const input = element('input', { type: 'number', autofocus, ...limits });
    return { input, label: element('label', {}, element('span', {}, label), input) };
  };
  const choice = (label: string) => {
    const input = element('input', { type: 'checkbox' });
    return { input, label: element('label', { className: 'upload-choice' }, input, element('span', {}, label)) };
  };
  const total = numberField(ui('Maximum simultaneous uploads (total)'), { min: '1', max: '10', step: '1' }, true);
  const perAgency = numberField(ui('Maximum per agency'), { min: '1', max: '10', step: '1' });
  const speed = numberField(ui('Upload speed limit (MB/s; 0 = unlimited)'), { min: '0', max: '10000', step: '0.5' });
  const retry = choice(ui('Retry failed transfers automatically'));
  const notify = choice(ui('Notify me when transfers finish'));
  const priority = createPriorityList();
  const problem = element('p', { className: 'upload-error', role: 'alert', hidden: true });
  const close = element('button', { type: 'button', className: 'icon-btn', 'aria-label': ui('Close settings') }, '×');
  const cancel = element('button', { type: 'button', className: 'button' }, ui('Cancel'));
  const save = element('button', { type: 'submit', className: 'button primary' }, ui('Save settings'));
  const form = element(
    'form',
    { method: 'dialog', noValidate: true },
    element(
      'header',
      {},
      element('span', { className: 'section-caption' }, ui('DELIVERY SETTINGS')),
      element('h2', { id: 'upload-settings-title' }, ui('Upload settings')),
      close,
    ),
    element('div', { className: 'upload-numbers' }, total.label, perAgency.label, speed.label),
    retry.label,
    notify.label,
    priority.fieldset,
    problem,
    element('footer', {}, cancel, save),
  );
  const dialog = element(
    'dialog',
    { className: 'upload-dialog upload-settings', 'aria-labelledby': 'upload-settings-title' },
    form,
  );
  // The dialog stays in the document while closed, so its fields keep their contents until `apply`
  // overwrites them.
  document.body.append(dialog);

  // An empty text hides the message, which is how an earlier problem is cleared.
  const say = (text: string) => {
    setText(problem, text);
    problem.hidden = text === '';
  };

  function apply(stored: unknown): void {
    settings = normalizeSettings(stored, agencyNames);
    const { agencyInclusion } = state.delivery;
    // The list shows just the agencies that are enabled, while `settings` keeps the complete order
    // for `store` to merge with.
    priority.show({
      ...settings,
      agencyOrder: settings.agencyOrder.filter((agency) => agencyInclusion[agency]?.enabled),
    });
    total.input.value = String(settings.maxConcurrent);
    perAgency.input.value = String(settings.maxPerAgency);
    speed.input.value = String(settings.speedLimitMbps);
    // Absent counts as on.
    retry.input.checked = settings.retryFailed !== false;
    notify.input.checked = settings.notifyComplete !== false;
  }

  // The dialog appears before the preference has arrived. When reading fails, null goes through
  // the same normalizing as a stored value.
  async function open(): Promise<void> {
    say('');
    dialog.showModal();
    apply(await api.getAppPreference(SETTINGS_KEY).catch(() => null));
  }

  async function store(): Promise<void> {
    const numbers = {
      maxConcurrent: Number(total.input.value),
      maxPerAgency: Number(perAgency.input.value),
      speedLimitMbps: Number(speed.input.value),
    };
    // An empty refusal means the numbers are acceptable; it also wipes the message of a previous
    // attempt.
    const refusal = refusalOf(numbers);
    say(refusal);
    if (refusal) return;
    const { priorityOrder, priorityCriteria, agencyOrder } = priority.chosen();
    // The mode follows from the criteria: one or more make it 'custom', none 'inserted'. The order
    // from the dialog lacks the agencies that were not shown, so it is merged with the former
    // order instead of replacing it.
    const changed: UploadSettings = {
      ...numbers,
      priorityOrder,
      priorityCriteria,
      priorityMode: priorityCriteria.length > 0 ? 'custom' : 'inserted',
      agencyOrder: mergeAgencyOrder(settings.agencyOrder, agencyOrder),
      retryFailed: retry.input.checked,
      notifyComplete: notify.input.checked,
    };
    // Blocks a second save while this one is under way; the `finally` below releases the button
    // after a failure too.
    save.disabled = true;
    const failure = ui('Could not save upload settings.');
    try {
      // Any answer but true is treated like a rejected call: the message appears and the dialog
      // stays open with the user's entries.
      if ((await api.saveAppPreference(SETTINGS_KEY, changed)) !== true) throw new Error(failure);
      // Comes before `whenSaved`, so a callback that asks for `settings()` gets the new values.
      settings = normalizeSettings(changed, agencyNames);
      dialog.close();
      whenSaved();
      showMoveToast(ui('Upload settings saved.'));
    } catch (error) {
      say(reasonOf(error, failure));
    } finally {
      save.disabled = false;
    }
  }

  // Closing discards edits without further work, since the next `open` fills the fields again.
  for (const button of [close, cancel]) button.addEventListener('click', () => dialog.close());
  // A click on the dialog element itself, not on something inside it, closes it; that includes the
  // backdrop.
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog) dialog.close();
  });
  form.addEventListener('submit', (event) => {
    // A form with the method 'dialog' would close its dialog at once, before the numbers are
    // checked or saved.
    event.preventDefault();
    void store();
  });
  // A function, because `settings` is reassigned and a plain property would keep the first object.
  return { open, apply, settings: () => settings };
}

type Numbers = Pick<UploadSettings, 'maxConcurrent' | 'maxPerAgency' | 'speedLimitMbps'>;

/**
 * Gives the first problem found, or an empty text. The total is checked first because it is the
 * upper bound for one agency: with a total of 3, 4 per agency is refused although the field itself
 * allows 10.
 */
function refusalOf({ maxConcurrent, maxPerAgency, speedLimitMbps }: Numbers): string {
  const isWhole = (value: number, most: number) => Number.isInteger(value) && value >= 1 && value <= most;
  if (!isWhole(maxConcurrent, 10)) return ui('Total simultaneous uploads must be between 1 and 10.');
  if (!isWhole(maxPerAgency, maxConcurrent)) return ui('Per-agency uploads must be between 1 and the total limit.');
  // Fractions such as 0.5 pass here, unlike in the two counts, and 0 stands for no limit.
  const isSpeed = Number.isFinite(speedLimitMbps) && speedLimitMbps >= 0 && speedLimitMbps <= 10_000;
  return isSpeed ? '' : ui('Enter a speed limit from 0 to 10,000 MB/s.');
}
