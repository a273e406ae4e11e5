import type { MessageSender } from '../../desktop/types.ts';
import type { Handlers } from '../../shared/bridge/method.ts';
import type { WorkspaceBridge } from '../../shared/bridge/workspace.ts';

/** Every handler receives its caller first; the calling window is told by the browser. */
export type Caller = MessageSender;

/** Whether a request comes from the page at this address itself, and not from a frame inside it. */
export const isFromPage = ({ isMainFrame, url }: Caller, page: string): boolean =>
  isMainFrame && url.split('?')[0] === page;

/** The handlers of one group of the workspace bridge; each service offers those it serves. */
export type WorkspaceGroup<Name extends keyof WorkspaceBridge> = Handlers<WorkspaceBridge[Name], Caller>;
