/*
 * Builds the settings card for the companion app's database and moves it between the four
 * `states`. Outside an inspector popout, `lookForDatabase` tries the standard place and then the
 * saved one; if neither opens, it shows the form. The form and the search both go through
 * `connect`, which tests a path, stores it and shows success, but throws on failure so that its
 * caller decides what to show. Without a settings page nothing is built and no search starts.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createStatusLine } from '../settings/status-line.ts';

/** The preference that keeps the place of the companion app's database, once connected. */
export const INSIGHTS_DATABASE = 'morvessa.databasePath';

const states = {
  checking: ui('Checking for Ferlane Insights…'),
  detected: ui('Ferlane Insights detected on this computer'),
  success: ui('Successfully connected · read-only'),
  error: ui('Could not connect'),
};

/** The settings' card for the companion statistics app: finds its database, or asks for the key to it. */
export function initialize({ api, bindings }: WorkspaceContext): void {
  const page = document.getElementById('settings-page');
  if (!page) return;
  const status = createStatusLine();
  const state = element('p', { role: 'status' });
  const key = element('input', {
    'aria-label': ui('Connection key copied from Ferlane Insights'),
    placeholder: ui('Paste the key copied from Ferlane Insights settings'),
    autocomplete: 'off',
    spellcheck: false,
  });
  const help = element(
    'button',
    {
      type: 'button',
      className: 'icon-btn',
      'aria-label': ui('How to get the connection key'),
      title: ui('Open Ferlane Insights, go to Settings, and copy the connection key for Ferlane.'),
    },
    '?',
  );
  const connectButton = element('button', { type: 'submit', className: 'button', disabled: true }, ui('Connect'));
  const keyArea = element(
    'form',
    { className: 'insights-key', hidden: true },
    element('label', { className: 'field' }, ui('Connection key from Ferlane Insights'), key),
    help,
    connectButton,
  );

  const changeButton = element(
    'button',
    {
      type: 'button',
      className: 'button quiet',
      hidden: true,
      onclick: () => {
        changeButton.hidden = true;
        keyArea.hidden = false;
        // A successful submission leaves the button disabled, so its state has to be worked out
        // again when the form comes back.
        showReadiness();
        key.select();
      },
    },
    ui('Change connection key…'),
  );

  function showState(name: keyof typeof states): void {
    state.className = `connection-state ${name}`;
    setText(state, states[name]);
  }

  // The button follows the trimmed text: a key of spaces alone cannot be submitted.
  const showReadiness = () => {
    connectButton.disabled = key.value.trim() === '';
  };

  /** The key is the place of the companion app's database. Fails with the reason. */
  async function connect(text: string): Promise<void> {
    const path = text.trim();
    if (!path) throw new Error(ui('Paste the connection key from Ferlane Insights first.'));
    // The test comes before the saving, so a key that does not open leaves the stored preference
    // as it was.
    const answer = await api.testInsightsDatabase(path);
    if (!answer.ok) throw new Error(answer.error || ui('The connection key could not be opened.'));
    // The path in the answer is stored, not the text that was typed. The field takes it over too,
    // so "Change connection key…" starts from the place that works.
    await api.saveAppPreference(INSIGHTS_DATABASE, answer.databasePath);
    key.value = answer.databasePath;
    keyArea.hidden = true;
    changeButton.hidden = false;
    showState('success');
    const version = answer.sqliteVersion;
    status.say(
      ui`Ferlane Insights detected on this computer. Read-only connection verified · SQLite ${version}.`,
      'success',
    );
  }

  // Turns a failure into a plain no and drops its reason. The search tries places the user has not
  // typed, so it goes on to the next one or gives its own message.
  const isConnected = (path: string) =>
    connect(path).then(
      () => true,
      () => false,
    );

  async function lookForDatabase(): Promise<void> {
    showState('checking');
    let saved = '';
    try {
      const stored = await api.getAppPreference(INSIGHTS_DATABASE);
      const standard = await api.findInsightsDatabase();
      // Anything stored that is not text counts as no saved place.
      saved = typeof stored === 'string' ? stored.trim() : '';
      if (standard) {
        showState('detected');
        // The standard place comes first, even when another one is saved. Connecting to it also
        // overwrites the saved one, through `connect`.
        if (await isConnected(standard)) return;
        status.say(ui('Ferlane Insights was detected, but its standard database location could not be opened.'));
      }
      // A saved place equal to the standard one has just failed, so it is not tried a second time.
      if (saved && saved !== standard && (await isConnected(saved))) return;
    } catch (error) {
      // An error while asking for the two places is only logged; the user goes on to the form
      // below, as if nothing had been found.
      console.warn('Unable to look for Ferlane Insights:', error);
    }
    showState('error');
    status.say(ui('Please insert the connection key from Ferlane Insights.'), 'error');
    // Offers the saved place for correction, and `showReadiness` then enables the button if there
    // is one.
    key.value = saved;
    keyArea.hidden = false;
    showReadiness();
  }

  key.addEventListener('input', () => {
    status.say('');
    showReadiness();
  });
  keyArea.addEventListener('submit', async (event) => {
    event.preventDefault();
    // While the submit button is disabled, pressing Enter in the field does not submit the form
    // either.
    connectButton.disabled = true;
    setText(connectButton, ui('Connecting…'));
    status.say('');
    try {
      await connect(key.value);
    } catch (error) {
      showState('error');
      status.say(errorText(error), 'error');
      // Only a failure enables the button again, so the user can retry with the same text. After a
      // success the form is hidden.
      showReadiness();
    }
    setText(connectButton, ui('Connect'));
  });

  showState('checking');
  const card = element(
    'section',
    { className: 'setting-card wide', id: 'insights-card' },
    element('h2', {}, ui('Connection to Ferlane Insights')),
    element('p', {}, ui('Ferlane connects to the local Ferlane Insights database.')),
    state,
    changeButton,
    keyArea,
    status.node,
  );
  const appVersion = page.querySelector('.app-version-card');
  if (appVersion) appVersion.before(card);
  else page.append(card);
  // Nothing waits for the search: it catches its own errors and reports through the card.
  if (!bindings.inspectorPopout) void lookForDatabase();
}
