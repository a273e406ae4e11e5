/*
 * Puts the workspace bridge on the global object as `ferlane`, where index.ts reads it.
 */
import { createPageBridge } from '../shared/bridge/page.ts';
import { workspaceBridge } from '../shared/bridge/workspace.ts';

Object.assign(globalThis, { ferlane: createPageBridge(workspaceBridge, desktopLink) });
