import type { TransferProtocol } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';

/** How the card of an agency that the program knows differs from that of any other server. */
interface PresetForm {
  title?: string;
  help?: string;
  usernameLabel?: string;
  passwordLabel?: string;
  passwordPlaceholder?: string;
  /** The agency's only one. */
  protocol?: TransferProtocol;
  /** Without a choice there is nothing to show either. */
  hidesProtocol?: boolean;
  folder?: string;
  hidesFolder?: boolean;
  hasFixedServer?: boolean;
  /** The agency has several servers; each is saved under a name of its own. */
  servers?: readonly { name: string; label: string; protocol: TransferProtocol }[];
}

const PRESETS: ReadonlyMap<string, PresetForm> = new Map<string, PresetForm>([
  [
    'VideoHive',
    {
      title: ui('VideoHive FTPS'),
      help: ui('Connect to VideoHive using explicit FTPS. Enter your Envato API token as the password.'),
      protocol: 'FTPS',
      folder: 'video-stock',
      passwordLabel: ui('Envato API token'),
      passwordPlaceholder: ui('Enter your Envato API token'),
    },
  ],
  [
    'Depositphotos',
    {
      title: ui('Depositphotos FTP'),
      help: ui(
        'Use your Depositphotos username and account password. Uploads go to the FTP root. AI/EPS vectors are packaged with their matching JPEG or PNG preview. AI-generated content is not accepted.',
      ),
    },
  ],
  [
    'Dreamstime',
    {
      title: ui('Dreamstime FTP'),
      help: ui(
        'Use your Dreamstime user ID and account password. Images upload to / and videos to /video. FTP sends credentials without encryption; use this connection only on a trusted network.',
      ),
      usernameLabel: ui('Dreamstime user ID'),
      protocol: 'FTP',
      hidesProtocol: true,
      hidesFolder: true,
      hasFixedServer: true,
    },
  ],
  ['Storyblocks', { hidesFolder: true }],
  [
    '123RF',
    {
      help: ui(
        'Use your 123RF contributor username and password for both servers. Test connection checks both servers before saving.',
      ),
      servers: [
        { name: '123RF', label: ui('Photos, AI photos and vectors'), protocol: 'FTP' },
        { name: '123RF Video', label: ui('Videos and AI videos'), protocol: 'SFTP' },
      ],
    },
  ],
]);

/** It holds the login for 123RF's footage and is part of that agency's card. */
export const HIDDEN_AGENCY = '123RF Video';

/** The program knows them by itself: they stay when their login is removed. */
export const isPreset = (name: string): boolean => PRESETS.has(name) || name === HIDDEN_AGENCY;

export const presetForm = (name: string): PresetForm => PRESETS.get(name) ?? {};
