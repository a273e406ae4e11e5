type UpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'installing' | 'installed' | 'error';

/** Where an update stands. */
export interface UpdateState {
  phase: UpdatePhase;
  /** The running version may not go on. */
  required: boolean;
  current: string;
  /** The version on offer; the running one before that. */
  latest: string;
  notes: string;
  received: number;
  total: number;
  /** Empty, or the code of the last failure. */
  error: string;
  /** Empty, or the key of what the user has to do next. */
  installMessage: string;
  /** System and architecture, for example "linux-x64". */
  platformKey: string;
}

/** What the update page sees. */
export interface UpdateStatus extends UpdateState {
  language: string;
}
