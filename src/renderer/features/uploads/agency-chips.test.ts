// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { ConnectionCheck } from '../../../shared/records/agency.ts';
import type { ListedUploadJob } from '../../../shared/records/upload.ts';
import { createAgencyChips } from './agency-chips.ts';

test('whoever presses "retry" has the agency checked, and its uploads tried, at once', async () => {
  const answers: ConnectionCheck[] = [{ state: 'check-failed', message: 'No answer' }, { state: 'connected' }];
  const tryAgencyAtOnce = vi.fn(async () => {});
  const checkSavedAgencyConnection = async () => answers.shift();
  const api = { checkSavedAgencyConnection, tryAgencyAtOnce } as unknown as WorkspaceApi;
  const { list, sync } = createAgencyChips({ api, extensions: {} }, () => {});
  sync([{ agency: 'Pond5', stage: 'waiting', failureCode: null } as ListedUploadJob]);
  await vi.waitFor(() => expect(list.textContent).toBe('Pond5 Connection unavailable · retry'));
  expect(tryAgencyAtOnce).not.toHaveBeenCalled();
  list.querySelector('button')?.click();
  expect(tryAgencyAtOnce).toHaveBeenCalledWith('Pond5');
  await vi.waitFor(() => expect(list.textContent).toBe('Pond5 Connected'));
});
