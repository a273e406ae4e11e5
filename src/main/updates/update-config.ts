import { UPDATE_PUBLIC_KEY_PEM, updateManifestUrl } from '../configuration.ts';

interface UpdateConfig {
  manifestUrl: string;
  publicKey: string;
  allowLocalhost: boolean;
  /** An unpackaged run only looks for updates when it was given an address. */
  enabledWhenUnpackaged: boolean;
  currentVersionOverride: string;
}

export function updateConfig(environment = process.env): UpdateConfig {
  const { FERLANE_UPDATE_URL, FERLANE_UPDATE_PUBLIC_KEY, FERLANE_UPDATE_CURRENT_VERSION } = environment;
  const isOverridden = Boolean(FERLANE_UPDATE_URL);
  return {
    manifestUrl: FERLANE_UPDATE_URL || updateManifestUrl,
    publicKey: FERLANE_UPDATE_PUBLIC_KEY || UPDATE_PUBLIC_KEY_PEM,
    allowLocalhost: isOverridden,
    enabledWhenUnpackaged: isOverridden,
    currentVersionOverride: (isOverridden && FERLANE_UPDATE_CURRENT_VERSION) || '',
  };
}

interface Run {
  isPackaged: boolean;
  /** The application's own version. */
  version: string;
}

/** What of it holds for this run: a packaged program takes nothing from its environment. */
export function updateSource({ isPackaged, version }: Run, config = updateConfig()) {
  if (isPackaged)
    return {
      currentVersion: version,
      manifestUrl: updateManifestUrl,
      publicKey: UPDATE_PUBLIC_KEY_PEM,
      allowLocalhost: false,
    };
  return {
    currentVersion: config.currentVersionOverride || version,
    manifestUrl: config.enabledWhenUnpackaged ? config.manifestUrl : '',
    publicKey: config.publicKey,
    allowLocalhost: config.allowLocalhost,
  };
}
