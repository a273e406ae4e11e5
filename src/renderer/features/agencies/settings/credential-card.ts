/*
 * Builds the login card for an agency and keeps its save button tied to a successful test. A test
 * of new values stores a snapshot of them; saving goes ahead while the form still equals that
 * snapshot, and any edit discards it. A login that is already saved can be tested without typing
 * its password, since the card remembers its user name and address. The options supply the
 * agency's texts and calls, while the shared connections object provides usual servers and is told
 * of each outcome. Call refresh after creating the card, because until then it shows only that it
 * is checking.
 */
import type {
  ConnectionCheck,
  CredentialStatus,
  ServerLogin,
  WebLoginTest,
} from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { Connections } from './agency-connections.ts';
import { createStatusLine, type MakeCard } from './connection-card.ts';
import {
  actionButton,
  actions,
  field,
  fitCredentialFields,
  passwordInput,
  portField,
  portInput,
  serverInput,
  submitButton,
  testOnEnter,
  usernameInput,
} from './connection-form.ts';
import { showStorageUnavailable } from './secure-storage-message.ts';

/** One built-in agency that is reached with a user name and a password. */
export interface CredentialCardOptions {
  agency: string;
  id: string;
  title: string;
  help: string;
  labels: { username: string; password: string; test: string };
  texts: {
    testing: string;
    missingPassword: string;
    verified: string;
    failed: string;
    saved: string;
    removed: string;
    /** The start of the console's warning. */
    unreadable: string;
  };
  /** Agencies without a server of their own to name have no such fields. */
  server?: { resetLabel: string };
  getStatus(): Promise<CredentialStatus>;
  test(login: ServerLogin): Promise<WebLoginTest>;
  /** What is saved, with the user name that the form shows. */
  testSaved(username: string): Promise<ConnectionCheck | WebLoginTest>;
  /**
   * The answer's user name replaces the typed one in the form.
   */
  save(login: ServerLogin): Promise<{ username: string }>;
  clear(): Promise<unknown>;
  /** Stands above the form. */
  before?: Node[];
  /** Stands below the form. */
  after?: Node[];
}

export interface ConnectionCard {
  card: HTMLElement;
  /** Shows what the main process holds now; never fails. */
  refresh(): Promise<void>;
}

/** A login form that saves only what has just opened the agency. */
export function createCredentialCard(
  { bindings }: Pick<WorkspaceContext, 'bindings'>,
  connections: Connections,
  makeCard: MakeCard,
  options: CredentialCardOptions,
): ConnectionCard {
  const { agency, labels, texts, server } = options;
  /** The form's values when the last test of new ones passed. */
  let tested = '';
  // With savedEndpoint, tells runTest whether the form still describes the saved login. Both are
  // empty when none is saved.
  let savedUsername = '';
  let savedEndpoint = '';

  const status = createStatusLine(ui('Checking saved credentials…'));
  const username = usernameInput();
  const password = passwordInput();
  const host = serverInput();
  const port = portInput('');
  const resetTitle = ui('Reset server and port');
  const reset = element(
    'button',
    {
      type: 'button',
      className: 'icon-btn',
      title: resetTitle,
      'aria-label': server?.resetLabel ?? resetTitle,
      // Setting a field from code fires no input event, so the earlier test has to be discarded by
      // hand.
      onclick: () => {
        showEndpoint();
        invalidate();
      },
    },
    '↺',
  );
  const test = actionButton(labels.test, () => void runTest());
  const save = submitButton(ui('Save credentials'));
  const remove = actionButton(ui('Remove saved credentials'), () => void runRemoval(), 'button quiet');
  remove.hidden = true;
  const form = element(
    'form',
    {
      className: 'connection-form',
      oninput: invalidate,
      onsubmit: (event: Event) => {
        event.preventDefault();
        void runSave();
      },
    },
    field(labels.username, username),
    field(labels.password, password),
    server && field(ui('Server'), host),
    server && portField(port, reset),
    actions(test, save, remove),
  );
  testOnEnter(form, test, save);
  const fitFields = fitCredentialFields(form, username);

  // The separator keeps host and port apart: "a1" with "2" must not equal "a" with "12".
  const endpoint = () => `${host.value.trim()}\0${port.value}`;
  // One string holds all that a test depends on, so two states of the form can be compared with
  // ===. The password is not trimmed, as spaces may belong to it.
  const values = () => JSON.stringify([username.value.trim(), password.value, endpoint()]);
  const login = (): ServerLogin => ({
    username: username.value.trim(),
    password: password.value,
    host: host.value.trim(),
    port: Number(port.value),
  });

  // Takes the saved address first, then the agency's usual one, then nothing. Because of ||, an
  // empty host or a port of 0 also falls through, and each of the two falls back on its own.
  function showEndpoint(saved: Pick<CredentialStatus, 'host' | 'port'> = {}): void {
    const own = connections.serverOf(agency);
    host.value = saved.host || own?.host || '';
    port.value = String(saved.port || own?.port || '');
  }

  function forgetTest(): void {
    tested = '';
    save.disabled = true;
  }

  function invalidate(): void {
    forgetTest();
    // Only the message of a passed test becomes untrue through an edit; errors and other texts
    // stay.
    if (status.state() === 'verified') status.show(ui('Credentials changed — test them again before saving'));
  }

  async function refresh(): Promise<void> {
    try {
      // Must come before showEndpoint, which falls back on the servers known to connections.
      await connections.loadServers();
      // A server that is already filled in is left alone here; show still replaces it when a login
      // is saved.
      if (!host.value) showEndpoint();
      show(await options.getStatus());
    } catch (error) {
      status.show(ui('Could not check saved credentials'), 'error');
      console.warn(texts.unreadable, error);
    }
  }

  function show(known: CredentialStatus): void {
    // Leaves the fields and the remembered login as they were, since nothing about the saved login
    // can be told in this state.
    if (!known.secureStorageAvailable) {
      showStorageUnavailable(status, known);
      save.disabled = true;
      return;
    }
    const { configured, error, username: name = '' } = known;
    if (error) status.show(error, 'error');
    else if (configured) status.show(ui`Credentials saved · ${name}`, 'saved');
    else status.show(ui('Not connected'));
    // What can no longer be read can still be removed.
    remove.hidden = !configured && !error;
    // The fields must hold the saved address before savedEndpoint is read from them two lines
    // below.
    if (configured) showEndpoint(known);
    savedUsername = configured ? name : '';
    savedEndpoint = configured ? endpoint() : '';
    if (name) username.value = name;
    fitFields();
  }

  async function runTest(): Promise<void> {
    // An empty password stands for the saved one, but only with the saved user name and address.
    // With "ann" saved, "ann" and no password tests the saved login; "bob" and no password is
    // refused as incomplete.
    const isSaved = password.value === '' && username.value.trim() === savedUsername && endpoint() === savedEndpoint;
    if (!username.value.trim() || (!password.value && !isSaved)) {
      status.show(texts.missingPassword, 'error');
      return;
    }
    // Dropped before the new test starts, so a failure cannot leave an older success that would
    // allow saving.
    forgetTest();
    const atRest = [test, username, password];
    for (const control of atRest) control.disabled = true;
    status.show(texts.testing, 'checking');
    // Taken before the wait, because server and port stay editable during the test. After such an
    // edit the snapshot differs from the form, and runSave refuses.
    const sent = values();
    try {
      const answer = isSaved ? await options.testSaved(savedUsername) : await options.test(login());
      // A test may itself have saved the login, which its answer tells with saved; that counts
      // like a test of the saved one.
      showOutcome(answer, isSaved || ('saved' in answer && answer.saved === true), sent);
    } catch (error) {
      status.show(errorText(error) || ui('Could not verify these credentials'), 'error');
    }
    for (const control of atRest) control.disabled = false;
    connections.refresh();
  }

  function showOutcome(answer: ConnectionCheck | WebLoginTest, isSaved: boolean, sent: string): void {
    // The two kinds of answer differ in shape: one tells success by its state, the other by ok.
    const isPassed = 'state' in answer ? answer.state === 'connected' : answer.ok;
    if (!isPassed) {
      const reason = ('message' in answer && answer.message) || ('error' in answer && answer.error);
      status.show(reason || texts.failed, 'error');
      return;
    }
    status.show(isSaved ? ui('Saved credentials verified') : texts.verified, 'verified');
    // There is nothing new to save, so the save button stays disabled.
    if (isSaved) return;
    tested = sent;
    save.disabled = false;
  }

  async function runSave(): Promise<void> {
    // The button's state alone is not enough: the form is compared again at the moment of saving.
    if (!tested || tested !== values()) {
      forgetTest();
      status.show(ui('Test these credentials successfully before saving'), 'error');
      return;
    }
    save.disabled = true;
    test.disabled = true;
    try {
      const saved = await options.save(login());
      username.value = saved.username;
      password.value = '';
      status.show(ui`Credentials saved · ${saved.username}`, 'saved');
      savedUsername = saved.username;
      // Later tests with an empty password are compared with this address, which was just saved.
      savedEndpoint = endpoint();
      tested = '';
      remove.hidden = false;
      connections.connected(agency);
      bindings.showMoveToast(texts.saved);
    } catch (error) {
      status.show(errorText(error) || ui('Could not save credentials'), 'error');
    }
    test.disabled = false;
    // Success has emptied tested, so the button rests; after a failed save the snapshot is still
    // there and the user can try again without another test.
    save.disabled = !tested;
  }

  async function runRemoval(): Promise<void> {
    remove.disabled = true;
    try {
      // Goes first, so that a failure leaves the form and the remembered login untouched.
      await options.clear();
      username.value = '';
      password.value = '';
      status.show(ui('Not connected'));
      savedUsername = '';
      savedEndpoint = '';
      forgetTest();
      remove.hidden = true;
      connections.changed(agency);
      bindings.showMoveToast(texts.removed);
    } catch (error) {
      status.show(errorText(error) || ui('Could not remove credentials'), 'error');
    }
    remove.disabled = false;
  }

  const { id, title, help, before = [], after = [] } = options;
  const card = makeCard({ id, agency, title, status }, ...before, element('p', {}, help), form, ...after);
  return { card, refresh };
}
