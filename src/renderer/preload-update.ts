/*
 * Puts the update bridge, built over `desktopLink`, on the global object as `ferlaneUpdate`.
 */
import { createPageBridge } from '../shared/bridge/page.ts';
import { updateBridge } from '../shared/bridge/update.ts';

Object.assign(globalThis, { ferlaneUpdate: createPageBridge(updateBridge, desktopLink) });
