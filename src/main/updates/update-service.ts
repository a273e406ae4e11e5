import { spawn as startProcess } from 'node:child_process';
import type { Desktop } from '../../desktop/types.ts';
import type { UpdateState } from '../../shared/records/update.ts';
import { errorText } from '../../shared/values.ts';
import { downloadArtifact } from './download-artifact.ts';
import { fetchSignedManifest } from './fetch-manifest.ts';
import { installerFor } from './installers.ts';
import { failureCode } from './update-error.ts';
import type { UpdateArtifact } from './update-manifest.ts';
import { compareVersions } from './version.ts';

const PROGRESS_INTERVAL_MS = 100;

type UpdateCheck =
  { status: 'disabled' | 'current' | 'required' | 'available' } | { status: 'unavailable'; reason: string };

/** Looks for a new version, downloads it and starts its installer. Every answer and notice is a copy. */
export interface UpdateService {
  check(): Promise<UpdateCheck>;
  startDownload(): Promise<UpdateState>;
  install(): Promise<UpdateState>;
  getState(): UpdateState;
  onChange(listener: (state: UpdateState) => void): () => void;
}

interface Dependencies extends Pick<Desktop, 'opener'> {
  currentVersion: string;
  /** Without an address or a key there are no checks. */
  manifestUrl: string;
  publicKey: string;
  allowLocalhost: boolean;
  /** Where installers are kept. */
  directory: string;
  quit(): void;
  platform?: string;
  arch?: string;
  spawn?: typeof startProcess;
  logger?: Pick<Console, 'warn'>;
}

export function createUpdateService(dependencies: Dependencies): UpdateService {
  const { currentVersion, manifestUrl, publicKey, allowLocalhost, directory, opener, quit } = dependencies;
  const { platform = process.platform, arch = process.arch, spawn = startProcess, logger = console } = dependencies;
  const listeners = new Set<(state: UpdateState) => void>();
  let artifact: UpdateArtifact | null = null;
  let installer = '';
  let state: UpdateState = {
    phase: 'idle',
    required: false,
    current: currentVersion,
    latest: currentVersion,
    notes: '',
    received: 0,
    total: 0,
    error: '',
    installMessage: '',
    platformKey: `${platform}-${arch}`,
  };

  const getState = () => ({ ...state });
  const change = (changes: Partial<UpdateState>) => {
    state = { ...state, ...changes };
    for (const listener of listeners) listener(getState());
  };

  const check = async (): Promise<UpdateCheck> => {
    if (!manifestUrl || !publicKey) return { status: 'disabled' };
    change({ phase: 'checking', error: '' });
    try {
      const manifest = await fetchSignedManifest({ url: manifestUrl, publicKey, allowLocalhost });
      const { version, minimumVersion, notes = '', artifacts } = manifest;
      const required = compareVersions(currentVersion, minimumVersion) < 0;
      if (!required && compareVersions(currentVersion, version) >= 0) {
        change({ phase: 'idle' });
        return { status: 'current' };
      }
      artifact = artifacts[state.platformKey] ?? null;
      if (!artifact) {
        logger.warn(`Version ${version} has no installer for ${state.platformKey}; start-up continues.`);
        change({ phase: 'idle' });
        return { status: 'unavailable', reason: 'no-artifact' };
      }
      change({ phase: 'available', required, latest: version, notes, received: 0, total: artifact.size });
      return { status: required ? 'required' : 'available' };
    } catch (error) {
      logger.warn(`Update check skipped (${failureCode(error)}): ${errorText(error)}`);
      change({ phase: 'idle' });
      return { status: 'unavailable', reason: failureCode(error) };
    }
  };

  const startDownload = async () => {
    if (!artifact || !['available', 'error'].includes(state.phase)) return getState();
    const total = artifact.size;
    change({ phase: 'downloading', error: '', received: 0, total });
    let toldAt = 0;
    try {
      installer = await downloadArtifact({
        artifact,
        version: state.latest,
        platformKey: state.platformKey,
        directory,
        allowLocalhost,
        onProgress: (progress) => {
          if (Date.now() - toldAt < PROGRESS_INTERVAL_MS && progress.received < total) return;
          toldAt = Date.now();
          change(progress);
        },
      });
      change({ phase: 'ready', received: total });
    } catch (error) {
      logger.warn(`Update download failed (${failureCode(error)}): ${errorText(error)}`);
      change({ phase: 'error', error: failureCode(error) });
    }
    return getState();
  };

  const install = async () => {
    const isRetry = state.phase === 'error' && state.error === 'install-failed';
    if (!installer || !(state.phase === 'ready' || isRetry)) return getState();
    const method = installerFor(platform);
    if (!method) {
      change({ phase: 'error', error: 'unsupported-platform' });
      return getState();
    }
    change({ phase: 'installing', error: '' });
    try {
      const { quit: mustQuit, message } = await method(installer, { opener, spawn });
      change({ phase: 'installed', installMessage: message });
      if (mustQuit) quit();
    } catch (error) {
      logger.warn(`Update install failed: ${errorText(error)}`);
      change({ phase: 'error', error: 'install-failed' });
    }
    return getState();
  };

  return {
    check,
    startDownload,
    install,
    getState,
    onChange: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
