import type { UpdateStatus } from '../records/update.ts';
import { type PageBridge, request, subscription } from './method.ts';

/** Everything the update page can ask of the main process. */
export const updateBridge = {
  update: {
    state: request<() => UpdateStatus>(),
    download: request<() => UpdateStatus>(),
    install: request<() => UpdateStatus>(),
    /** False when the update is required. */
    later: request<() => boolean>(),
    quit: request<() => void>(),
    onChange: subscription<(status: UpdateStatus) => void>(),
  },
};

/** The page's `ferlaneUpdate` object. */
export type UpdateApi = PageBridge<typeof updateBridge>;
