/*
 * Runs the settings tab for CSV imports around one configuration held in memory. Controls and
 * column table report to change, which normalizes the new configuration, draws it and then saves
 * it; render is the one way from configuration to screen. At the start the defaults are drawn, and
 * the panel is inert until the stored configuration has been read or reading has failed. Results
 * and errors of saving, loading and exporting the example appear in a shared status line.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createStatusLine } from '../settings/status-line.ts';
import { createColumnTable } from './column-table.ts';
import { type CsvImportConfig, defaultConfig, newColumn, normalizeConfig, PREFERENCE_KEY } from './config.ts';
import { buildExampleCsv } from './example-csv.ts';
import { FIELDS } from './fields.ts';
import { createGuide } from './guide.ts';
import { delimiterLabels, encodingLabels, labelledOptions, matchModeLabels, overwriteLabels } from './labels.ts';

/** The settings' tab on which the user describes the CSV files that are imported. Each change is saved at once. */
export function initialize({ api }: WorkspaceContext): void {
  const panel = document.getElementById('settings-panel-csv-import');
  if (!panel) return;
  const status = createStatusLine();
  // Replaced as a whole, never altered in place. The handlers read it when they run, so they work
  // on the latest state.
  let config = defaultConfig();

  async function save(message: string): Promise<void> {
    const failure = ui('Could not save the setting.');
    try {
      // A refusal without an exception is thrown here, so that it ends in the same message as a
      // failed call.
      if (!(await api.saveAppPreference(PREFERENCE_KEY, config))) throw new Error(failure);
      status.say(message);
    } catch (error) {
      status.say(errorText(error) || failure, 'error');
    }
  }

  // Merges some settings into the configuration. The screen is updated before the save and does
  // not wait for it; if saving fails, the change stays visible and the status line tells of the
  // error.
  function change(part: Partial<CsvImportConfig>, message = ui('Saved')): void {
    config = normalizeConfig({ ...config, ...part });
    render();
    void save(message);
  }

  const table = createColumnTable({
    // Columns are matched by identity. normalizeConfig makes new column objects at each change, so
    // this relies on render passing those same objects to the table right afterwards.
    rename: (column, header) =>
      change({ columns: config.columns.map((known) => (known === column ? { ...column, header } : known)) }),
    separate: (column, separator) =>
      change({ columns: config.columns.map((known) => (known === column ? { ...column, separator } : known)) }),
    remove: (column) => change({ columns: config.columns.filter((known) => known !== column) }),
    // `to` is the index after the column has been taken out: with A B C, move(0, 2) first leaves B
    // C and then inserts A at 2, giving B C A. An index outside the table finds no column and
    // changes nothing.
    move(from, to) {
      const column = config.columns[from];
      if (to === from || !column || !config.columns[to]) return;
      change({ columns: config.columns.toSpliced(from, 1).toSpliced(to, 0, column) });
    },
  });

  async function saveExample(): Promise<void> {
    const failure = ui('Could not save the example.');
    status.clearError();
    const file = { name: 'ferlane-import-example.csv', content: buildExampleCsv(config) };
    try {
      const answer = await api.exportMetadataCSVs([file]);
      // A cancelled export is neither success nor error, so nothing is said.
      if (answer.ok) status.say(ui('Example CSV saved.'));
      else if (!answer.canceled) throw new Error(answer.error || failure);
    } catch (error) {
      status.say(errorText(error) || failure, 'error');
    }
  }

  const example = element('button', { type: 'button', className: 'button' }, ui('Example CSV'));
  example.addEventListener('click', () => void saveExample());
  const reset = element('button', { type: 'button', className: 'button quiet' }, ui('Reset to defaults'));
  // The defaults contain every setting, so merging them replaces the whole configuration, columns
  // included.
  reset.addEventListener('click', () => change(defaultConfig(), ui('Default settings restored.')));
  const addColumn = element('select', { 'aria-label': ui('Add column') });
  addColumn.addEventListener('change', () => {
    // The prompt has an empty value and adds nothing. After an addition, render rebuilds the
    // options, which brings the select back to the prompt.
    if (addColumn.value) change({ columns: [...config.columns, newColumn(addColumn.value)] });
  });
  const modeNote = element('p');
  const switches = { ignoreHeader: toggle(), fallbackAliases: toggle() };
  const choices = {
    delimiter: choice(delimiterLabels),
    encoding: choice(encodingLabels),
    matchMode: choice(matchModeLabels),
    overwrite: choice(overwriteLabels),
  };
  // The keys of switches and choices are names of configuration fields, so one handler serves each
  // group; a key that differs would be dropped by normalizeConfig.
  for (const [name, input] of Object.entries(switches)) {
    input.addEventListener('change', () => change({ [name]: input.checked }));
  }
  for (const [name, select] of Object.entries(choices)) {
    select.addEventListener('change', () => change({ [name]: select.value }));
  }

  // Setting checked or value from a script fires no change event, so drawing the configuration
  // does not start another save.
  function render(): void {
    table.render(config);
    // Derived anew each time, so a field is offered exactly while it has no column, and a removed
    // one can be added again.
    const unused = FIELDS.filter(({ id }) => !config.columns.some(({ field }) => field === id));
    addColumn.replaceChildren(
      element('option', { value: '' }, ui('Add column…')),
      ...unused.map(({ id, label }) => element('option', { value: id }, label)),
    );
    addColumn.hidden = unused.length === 0;
    for (const name of ['ignoreHeader', 'fallbackAliases'] as const) switches[name].checked = config[name];
    for (const name of ['delimiter', 'encoding', 'matchMode', 'overwrite'] as const) choices[name].value = config[name];
    setText(
      modeNote,
      config.ignoreHeader
        ? ui('The header row is skipped. Data is read strictly by column order, so keep your file in the order below.')
        : ui('Columns are found by the header names below.'),
    );
  }

  async function load(): Promise<void> {
    // A change made before the stored configuration is known would replace it.
    panel?.toggleAttribute('inert', true);
    try {
      // With nothing stored, normalizeConfig gives the defaults.
      config = normalizeConfig(await api.getAppPreference(PREFERENCE_KEY));
    } catch (error) {
      status.say(ui`Could not load the settings: ${errorText(error)}`, 'error');
    }
    // Reached after success and failure alike, so a failed read does not leave the tab inert; it
    // then shows the defaults.
    render();
    panel?.toggleAttribute('inert', false);
  }

  panel.append(
    element(
      'p',
      { className: 'settings-intro' },
      ui(
        'Choose how Ferlane reads a metadata CSV. Each column below is one column of your CSV, in this order. Double-click a header to rename it.',
      ),
    ),
    element(
      'section',
      { className: 'setting-card wide csv-columns' },
      element('h2', {}, ui('Columns')),
      element(
        'div',
        { className: 'csv-toolbar' },
        example,
        reset,
        addColumn,
        element(
          'label',
          { className: 'check' },
          switches.ignoreHeader,
          ui('Ignore header row and read by column order'),
        ),
      ),
      modeNote,
    ),
    element(
      'section',
      { className: 'csv-table-card' },
      element('div', { className: 'csv-table-frame' }, table.node),
      element(
        'p',
        { className: 'caption' },
        ui('Scroll sideways to see more columns. Drag a header to change the order.'),
      ),
      status.node,
    ),
    element(
      'section',
      { className: 'setting-card wide' },
      element('h2', {}, ui('File settings')),
      element(
        'div',
        { className: 'csv-file-settings' },
        element('label', { className: 'field' }, ui('Delimiter'), choices.delimiter),
        element('label', { className: 'field' }, ui('Encoding'), choices.encoding),
        element('label', { className: 'field' }, ui('Match files by'), choices.matchMode),
        element('label', { className: 'field' }, ui('Existing metadata'), choices.overwrite),
      ),
      element('label', { className: 'check' }, switches.fallbackAliases, ui('Also accept common header names')),
    ),
    createGuide(),
  );
  // Fills the controls before loading, so the tab is not empty while the stored configuration is
  // on its way. load makes the panel inert before its first await, leaving no moment for a change
  // in between.
  render();
  void load();

  // The button leads here by clicking through the tabs from the outside in: the library view, its
  // settings page, then this tab. An element that is not found is passed over.
  document.getElementById('csv-import-settings-button')?.addEventListener('click', () => {
    for (const selector of ['#library-view-tab', '[data-page="settings"]', '#settings-tab-csv-import']) {
      document.querySelector<HTMLElement>(selector)?.click();
    }
  });
}

const toggle = () => element('input', { type: 'checkbox', role: 'switch' });
const choice = (labels: Parameters<typeof labelledOptions>[0]) => element('select', {}, ...labelledOptions(labels));
