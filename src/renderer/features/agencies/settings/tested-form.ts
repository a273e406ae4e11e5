import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { CustomAgencyLogin } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { element } from '../../../runtime/elements.ts';
import type { StatusLine } from './connection-card.ts';
import { actionButton, actions, defaultPort, submitButton, testOnEnter } from './connection-form.ts';

interface TestedFormOptions {
  api: Pick<WorkspaceApi, 'testCustomAgency' | 'saveCustomAgency'>;
  status: StatusLine;
  fields: (Node | false | undefined)[];
  /** Choosing another one brings the port that belongs to it. */
  protocol?: HTMLSelectElement;
  port?: HTMLInputElement;
  /** What the form stands for now: one login for each server. */
  logins(): CustomAgencyLogin[];
  saveLabel: string;
  confirm(question: string): Promise<boolean>;
  moreButtons?: HTMLElement[];
  texts: { edited: string; notSaved: string };
  /** Everything is saved, under this name; answers what the status says now. */
  whenSaved(name: string): Promise<void>;
}

/** A form whose values can be saved only while they are those that have just opened the agency's servers. */
export function createTestedForm(options: TestedFormOptions): HTMLFormElement {
  const { api, status, fields, protocol, port, logins, saveLabel, moreButtons = [], texts } = options;
  let tested = '';
  /** The changed identities that the user has agreed to, by server. */
  const trusted = new Map<string, string>();
  const current = () => JSON.stringify(logins());

  const save = submitButton(saveLabel);
  const test = actionButton(ui('Test connection'), () => void runTest());
  const form = element(
    'form',
    {
      className: 'connection-form',
      oninput: ({ target }: Event) => {
        if (protocol && port && target === protocol) port.value = defaultPort(protocol.value);
        forgetTest();
        status.show(texts.edited);
      },
      onreset: forgetTest,
      onsubmit: (event: Event) => {
        event.preventDefault();
        if (tested && tested === current()) void runSave();
      },
    },
    ...fields,
    actions(test, save, ...moreButtons),
  );

  testOnEnter(form, test, save);

  function forgetTest(): void {
    tested = '';
    save.disabled = true;
  }

  async function runTest(): Promise<void> {
    if (!form.reportValidity()) return;
    const values = current();
    status.show(ui('Checking…'), 'checking');
    try {
      for (const login of logins()) {
        await open(login);
        if (current() !== values) return;
      }
      tested = values;
      save.disabled = false;
      status.show(ui('Connected · ready to save'), 'verified');
    } catch (error) {
      if (current() !== values) return;
      forgetTest();
      status.show(errorText(error) || ui('Connection failed.'), 'error');
    }
  }

  async function open(login: CustomAgencyLogin): Promise<void> {
    const { host, port } = login;
    const answer = await api.testCustomAgency(login, trusted.get(`${host}:${port}`));
    if (answer.ok) return;
    const { newFingerprint } = answer;
    if (newFingerprint && (await options.confirm(hostKeyQuestion(host, newFingerprint)))) {
      trusted.set(`${host}:${port}`, newFingerprint);
      return open(login);
    }
    const reason = answer.error || ui('Connection failed.');
    throw new Error(logins().length > 1 ? `${login.host}: ${reason}` : reason);
  }

  async function runSave(): Promise<void> {
    save.disabled = true;
    status.show(ui('Saving…'), 'checking');
    try {
      let name = '';
      for (const login of logins()) {
        // The main process remembers one test only, and another card may have made it.
        await open(login);
        ({ name } = await api.saveCustomAgency(login));
      }
      await options.whenSaved(name);
    } catch (error) {
      save.disabled = false;
      status.show(errorText(error) || texts.notSaved, 'error');
    }
  }

  return form;
}

const hostKeyQuestion = (host: string, fingerprint: string): string =>
  ui`${host} shows another host key than before. Somebody may stand in between to read your password. Continue only if the agency names this key: ${fingerprint}`;
