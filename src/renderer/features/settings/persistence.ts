import type { WorkspaceContext } from '../../runtime/context.ts';

/** Sends every change of the agency choices to the library database, which uploads and statuses go by. */
export function initialize({ actions, api, state }: WorkspaceContext): void {
  actions.extend('saveAgencyInclusion', (save) => () => {
    save();
    api
      .saveAgencyInclusion(state.delivery.agencyInclusion)
      .catch((error: unknown) => console.warn('Unable to persist agency inclusion:', error));
  });
}
