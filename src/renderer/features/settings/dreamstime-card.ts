/*
 * Builds a form with four switches and a price, fills it from a stored preference and saves all of
 * it as one object. Loading starts with the creation of the card and does not hold it up, so the
 * user may be faster than the answer. `isTouched` settles that race: after the first input the
 * stored values are no longer filled in.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText, isRecord } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { createStatusLine, reportSave } from './status-line.ts';

const PREFERENCE = 'dreamstime.options';

/**
 * The keys serve as input names and as property names in the stored object. After renaming one,
 * its stored choice would no longer be found and the switch would load as off.
 */
const choices = {
  addToFreeIfNotQualified: ui('Add to Free section if not qualified for paid section'),
  webUsageLicense: ui('Enable Web Usage (W-EL) license'),
  printUsageLicense: ui('Enable Print Usage (P-EL) license'),
  sellRights: ui('Enable Sell the rights (SR)'),
};

/** What Dreamstime's metadata files say of licences and of the price of all rights. */
export function createDreamstimeCard({ api }: Pick<WorkspaceContext, 'api'>): HTMLElement {
  const status = createStatusLine();
  const switches = Object.entries(choices).map(([name, label]) => ({
    label,
    input: element('input', { type: 'checkbox', role: 'switch', name }),
  }));
  // The browser checks `min` and `step` before it fires `submit`, so 0 or 1.005 does not reach the
  // handler. An empty field passes, as the price is not required.
  const price = element('input', {
    type: 'number',
    name: 'srPrice',
    min: '0.01',
    step: '0.01',
    inputMode: 'decimal',
    placeholder: ui('Enter a price'),
  });
  const button = element('button', { type: 'submit', className: 'button' }, ui('Save Dreamstime options'));
  let isTouched = false;

  const form = element(
    'form',
    { className: 'setting-card wide dreamstime-options' },
    element('h2', {}, ui('Dreamstime options')),
    ...switches.map(({ label, input }) => element('label', { className: 'check' }, input, label)),
    element('label', { className: 'field' }, ui('SR Price'), price),
    element('div', { className: 'setting-actions' }, button, status.node),
  );

  async function load(): Promise<void> {
    try {
      const stored = await api.getAppPreference(PREFERENCE);
      // Checked after the wait, because the input to be protected may come while the answer is on
      // its way.
      if (isTouched || !isRecord(stored)) return;
      // Only a stored `true` switches on; a missing property, 1 or 'true' leaves the switch off.
      for (const { input } of switches) input.checked = stored[input.name] === true;
      const { srPrice } = stored;
      // A stored 12.5 is shown as '12.5'; null, 0, a negative number or text leaves the field
      // empty.
      price.value = typeof srPrice === 'number' && srPrice > 0 ? String(srPrice) : '';
    } catch (error) {
      status.say(ui`Could not load Dreamstime options: ${errorText(error)}`, 'error');
    }
  }

  // Values set by `load` fire no `input` event, so only the user sets `isTouched`.
  form.addEventListener('input', () => {
    isTouched = true;
    status.say('');
  });
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const chosen = Object.fromEntries(switches.map(({ input }) => [input.name, input.checked]));
    // An empty price is saved as null, since `Number('')` would make it 0.
    const options = { ...chosen, srPrice: price.value === '' ? null : Number(price.value) };
    // While the submit button is disabled, Enter in a field does not submit the form either.
    button.disabled = true;
    await reportSave(status, ui('Could not save Dreamstime options.'), () =>
      api.saveAppPreference(PREFERENCE, options),
    );
    button.disabled = false;
  });
  void load();
  return form;
}
