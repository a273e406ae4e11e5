// Temporary: until the gallery's keys and the rubber band are written.
import type { WorkspaceContext } from '../../runtime/context.ts';

export function createAssetInput(_context: WorkspaceContext, _deps: object): void {}
