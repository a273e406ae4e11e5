// Temporary: until the "To revise" list is written.
import type { WorkspaceContext } from '../../runtime/context.ts';

export function createToReviseQueue(_context: WorkspaceContext, _deps: object): void {}
