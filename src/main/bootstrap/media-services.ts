/*
 * Wires SVG drawing, embedded metadata, assets and previews into one set of media services. Assets
 * and embedded metadata call back into previews, while previews is made last, so they reach it
 * through arrow functions that look up the constant when called. None of those arrows may run
 * before `previews` has been assigned. The ffmpeg lookup and the SVG drawing are made once and
 * shared between the services.
 */
import type { Desktop } from '../../desktop/types.ts';
import { createAssetService } from '../features/assets/asset-service.ts';
import { isAudioSilent } from '../features/metadata/audio-track.ts';
import { createEmbeddedMetadata } from '../features/metadata/embedded.ts';
import { createFilmReader } from '../features/metadata/film-details.ts';
import { readTechnicalMetadata } from '../features/metadata/technical.ts';
import { createPreviewService } from '../features/previews/preview-service.ts';
import { createSvgDrawing } from '../features/previews/svg-drawing.ts';
import type { Preferences } from '../features/settings/preferences.ts';
import { createPlaces } from '../integrations/geodata/places.ts';
import { exiftool, exiftoolReader } from '../integrations/media-tools/exiftool.ts';
import { locateFfmpeg } from '../integrations/media-tools/ffmpeg.ts';
import type { PageMessages } from '../ipc/page-messages.ts';
import type { GetDatabase } from '../persistence/operations.ts';

interface Dependencies {
  desktop: Desktop;
  userData: string;
  messages: PageMessages;
  preferences: Preferences;
  getDatabase: GetDatabase;
  getLanguage(): string;
  translate(text: string): string;
  isShuttingDown(): boolean;
}

/** Everything that reads, changes and shows media files. */
export function createMediaServices(dependencies: Dependencies) {
  // What stays in `shared` goes whole into the asset service: messages, getDatabase, getLanguage
  // and translate. A dependency added to the interface lands there too unless it is named here.
  const { desktop, userData, preferences, isShuttingDown, ...shared } = dependencies;
  const appRoot = desktop.app.appRoot();
  const svg = createSvgDrawing(appRoot);
  // Looks ffmpeg up when called, not while the services are being made.
  const findFfmpeg = () => locateFfmpeg({ appRoot });
  const embedded = createEmbeddedMetadata({
    ...desktop,
    translate: shared.translate,
    // `previews` is declared further down; calling this before then throws a ReferenceError.
    preserveMetadataPreviews: (...write) => previews.preserveMetadataPreviews(...write),
  });
  const assets = createAssetService({
    ...shared,
    ...preferences,
    dialogs: desktop.dialogs,
    clipboard: desktop.clipboard,
    whenKeysRest: desktop.windows.whenKeysRest,
    embedded,
    readers: {
      readTechnicalMetadata,
      readVideoTechnicalMetadata: createFilmReader(findFfmpeg),
      reverseGeocode: createPlaces({ dataFolder: appRoot }).reverseGeocode,
    },
    preserveMovedPreviews: (moves) => previews.preserveMovedPreviews(moves),
    locateFfmpeg: findFfmpeg,
    isAudioSilent,
    fingerprintSvg: svg.fingerprint,
    whenScreenIsServed: () => previews.whenScreenIsServed(),
    drawAhead: (window, paths) => previews.drawAhead(window, paths),
  });
  const previews = createPreviewService({
    userData,
    appRoot,
    exiftool: exiftoolReader,
    svg,
    messages: shared.messages,
    locateFfmpeg: findFfmpeg,
    isShuttingDown,
  });
  return {
    handlers: { ...assets.handlers, previews: previews.handlers },
    assets,
    previews,
    embedded,
    readTechnicalMetadata,
    locateFfmpeg: findFfmpeg,
    // Both exiftool instances are told to close together. If one close rejects, the answer rejects
    // at once, without waiting for the other.
    closeExifTool: () => Promise.all([exiftool.close(), exiftoolReader.close()]),
  };
}
