// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { storeAgencyInclusion } from '../agencies/agency-list.ts';
import { initialize } from './persistence.ts';

test('the choice of agencies reaches the library too, and stays in the page when the library refuses it', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const refusal = new Error('The disk is full.');
  const saveAgencyInclusion = vi.fn(async () => Promise.reject(refusal));
  const context = createRendererContext({ saveAgencyInclusion } as unknown as WorkspaceApi);
  const { actions, state } = context;
  actions.define('saveAgencyInclusion', () => storeAgencyInclusion(state.delivery.agencyInclusion));
  initialize(context);

  const choice = { enabled: true, photos: true, videos: true, exclusive: false };
  state.delivery.agencyInclusion = { VideoHive: choice };
  actions.saveAgencyInclusion();
  const saved = { VideoHive: { ...choice, photos: false } };
  expect(saveAgencyInclusion).toHaveBeenCalledExactlyOnceWith(saved);
  await vi.waitFor(() => expect(warn).toHaveBeenCalledWith('Unable to persist agency inclusion:', refusal));
  expect(JSON.parse(localStorage.getItem('ferlane.agencyInclusion') ?? '')).toEqual(saved);
});
