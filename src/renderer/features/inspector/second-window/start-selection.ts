import { itemsOf } from '../../../../shared/rules/text.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';

/** The detached window begins with what the workspace window had selected, as its address tells. */
export function readStartSelection({ state }: Pick<WorkspaceContext, 'state'>, inspectorPopout: boolean): void {
  const query = new URLSearchParams(inspectorPopout ? location.search : '');
  const active = query.get('asset') || null;
  const paths = new Set(pathsIn(query.get('selection')));
  if (active) paths.add(active);
  Object.assign(state.inspector, {
    pendingInspectorPath: active,
    pendingInspectorPaths: inspectorPopout ? [...paths] : null,
    detachedActiveInspectorPath: active,
    detachedInspectorSelectionPaths: inspectorPopout ? [...paths] : null,
  });
}

function pathsIn(list: string | null): string[] {
  try {
    return itemsOf(JSON.parse(list ?? '[]')).filter((path) => typeof path === 'string');
  } catch {
    return [];
  }
}
