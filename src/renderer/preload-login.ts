/*
 * Puts the login bridge, built over `desktopLink`, on the global object as `ferlaneAccount`.
 */
import { loginBridge } from '../shared/bridge/login.ts';
import { createPageBridge } from '../shared/bridge/page.ts';

Object.assign(globalThis, { ferlaneAccount: createPageBridge(loginBridge, desktopLink) });
