/** The file address of a cached picture or playback copy. */
export type PreviewUrl = string;

export interface VideoProxyProgress {
  path: string;
  requestId: string;
  phase: 'starting' | 'transcoding' | 'ready';
  percent: number | null;
}
