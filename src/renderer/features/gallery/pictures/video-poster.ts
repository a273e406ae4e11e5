import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';

const LONG_SIDE = 960;

/** What a video shows until its first frame is there: minutes later, if the browser cannot play the file. */
export async function showPoster(
  api: WorkspaceContext['api'],
  video: HTMLVideoElement,
  { path }: AssetRecord,
): Promise<void> {
  const poster = await api.getThumbnail(path, LONG_SIDE).catch(() => null);
  if (poster && video.isConnected && video.dataset.fallbackBoundPath === path) video.poster = poster;
}
