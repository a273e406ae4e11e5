import type { Connection } from '../../database/connection.ts';
import { baseline } from './001-baseline.ts';
import { aiGenerationCredits } from './002-ai-generation-credits.ts';
import { agencyExclusive } from './003-agency-exclusive.ts';
import { amazingAerialsName } from './004-amazing-aerials-name.ts';
import { videoAudioTrack } from './005-video-audio-track.ts';
import { videoAudioSilence } from './006-video-audio-silence.ts';
import { agencyFiles } from './007-agency-files.ts';
import { uploadWithoutSound } from './008-upload-without-sound.ts';

export interface Migration {
  version: number;
  name: string;
  up(db: Connection): void;
}

/** Grows only at its end; a released entry never changes. */
export const migrations: readonly Migration[] = [
  { version: 1, name: 'baseline', up: baseline },
  { version: 2, name: 'ai-generation-credits', up: aiGenerationCredits },
  { version: 3, name: 'agency-exclusive', up: agencyExclusive },
  { version: 4, name: 'amazing-aerials-name', up: amazingAerialsName },
  { version: 5, name: 'video-audio-track', up: videoAudioTrack },
  { version: 6, name: 'video-audio-silence', up: videoAudioSilence },
  { version: 7, name: 'agency-files', up: agencyFiles },
  { version: 8, name: 'upload-without-sound', up: uploadWithoutSound },
];

export const LATEST_SCHEMA_VERSION = migrations.length;
