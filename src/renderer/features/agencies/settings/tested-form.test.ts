// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { CustomAgencyLogin } from '../../../../shared/records/agency.ts';
import { createStatusLine } from './connection-card.ts';
import { createTestedForm } from './tested-form.ts';

test('two agencies that were tested one after the other can both be saved', async () => {
  let tested = '';
  const saved: string[] = [];
  const api = {
    testCustomAgency: async ({ name }: CustomAgencyLogin) => {
      tested = name;
      return { ok: true as const };
    },
    saveCustomAgency: async ({ name }: CustomAgencyLogin) => {
      if (tested !== name) throw new Error('Test this connection successfully before saving it.');
      saved.push(name);
      return { ok: true as const, name };
    },
  };
  const login = { protocol: 'FTPS', host: 'a.test', port: 21, username: 'ann', password: 'x', folder: '' } as const;
  const forms = ['One', 'Two'].map((name) => {
    const status = createStatusLine('');
    const texts = { edited: '', notSaved: '' };
    const logins = () => [{ ...login, name }];
    const form = createTestedForm({
      api,
      status,
      fields: [],
      logins,
      saveLabel: 'Save',
      confirm: async () => expect.unreachable(),
      texts,
      whenSaved: async () => {},
    });
    document.body.append(form);
    return form;
  });
  const press = async (form: HTMLFormElement, selector: string) => {
    const button = form.querySelector<HTMLButtonElement>(selector);
    await vi.waitFor(() => expect(button?.disabled).toBe(false));
    button?.click();
  };
  for (const form of forms) {
    await press(form, 'button[type=button]');
    await vi.waitFor(() => expect(form.querySelector<HTMLButtonElement>('[type=submit]')?.disabled).toBe(false));
  }
  for (const form of forms) await press(form, '[type=submit]');
  await vi.waitFor(() => expect(saved.sort()).toEqual(['One', 'Two']));
});

test('a changed host key is shown, and taken only when the user says so', async () => {
  const testCustomAgency = vi.fn(async (_login: CustomAgencyLogin, trusted?: string) =>
    trusted === 'SHA256:new'
      ? { ok: true as const }
      : { ok: false as const, error: 'Refused.', newFingerprint: 'SHA256:new' },
  );
  const saveCustomAgency = vi.fn(async ({ name }: CustomAgencyLogin) => ({ ok: true as const, name }));
  const confirm = vi.fn(async (_question: string) => false);
  const status = createStatusLine('');
  const form = createTestedForm({
    api: { testCustomAgency, saveCustomAgency },
    status,
    fields: [],
    logins: () => [
      { name: 'One', protocol: 'SFTP', host: 'a.test', port: 22, username: 'ann', password: 'x', folder: '' },
    ],
    saveLabel: 'Save',
    confirm,
    texts: { edited: '', notSaved: '' },
    whenSaved: async () => {},
  });
  document.body.append(form);
  form.querySelector('button')?.click();
  await vi.waitFor(() => expect(status.element.textContent).toBe('Refused.'));
  expect(confirm.mock.lastCall?.[0]).toContain('SHA256:new');
  expect(testCustomAgency).toHaveBeenCalledOnce();

  confirm.mockResolvedValue(true);
  form.querySelector('button')?.click();
  await vi.waitFor(() => expect(status.state()).toBe('verified'));
  form.querySelector<HTMLButtonElement>('[type=submit]')?.click();
  await vi.waitFor(() => expect(saveCustomAgency).toHaveBeenCalledOnce());
  expect(confirm).toHaveBeenCalledTimes(2);
});
