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
