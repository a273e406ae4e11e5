import type { CustomAgency } from '../../../shared/records/agency.ts';
import { itemsOf } from '../../../shared/rules/text.ts';
import { videoOnlyAgencies } from '../../../shared/rules/video-only-agencies.ts';
import { isRecord } from '../../../shared/values.ts';
import { agencyHosts } from '../../configuration.ts';
import { BUILT_IN_AGENCIES } from '../helpers/agency-names.ts';
import { missingStatuses, SimilarAgencyError } from '../methods/agency-rules.ts';
import type { AgencyRuleOperations, PreferenceOperations } from '../operations.ts';
import type { LibraryContext } from './asset-store.ts';
import { inOneCommit } from './connection.ts';

type Registry = PreferenceOperations & Pick<AgencyRuleOperations, 'addCustomAgency'>;

interface Preset {
  agency: CustomAgency;
  /** What the agency takes when the library first meets it; absent where its registration says it all. */
  firstInclusion?: { photos: boolean; videos: boolean };
}

const PRESETS: readonly Preset[] = [
  { agency: preset('VideoHive', 'FTPS', 21, 'video-stock') },
  { agency: preset('Dreamstime', 'FTP', 21) },
  { agency: preset('Depositphotos', 'FTP', 21) },
  { agency: preset('123RF', 'FTP', 21), firstInclusion: { photos: true, videos: true } },
  // Only holds the login for 123RF's footage; the pages do not list it.
  { agency: preset('123RF Video', 'SFTP', 2022), firstInclusion: { photos: false, videos: true } },
  { agency: preset('Storyblocks', 'SFTP', 22), firstInclusion: { photos: false, videos: true } },
];

/** Built-in agencies that start with every asset waiting for its metadata. */
const STARTED_IN_FULL = ['dreamstime', 'depositphotos'];

const CORRECTED_123RF = 'migration.123rfPhotosAndVideos';

/** Completes agencies, their inclusion and their statuses. Repeating it changes nothing that is in place. */
export function seedAgencies(context: LibraryContext, registry: Registry): void {
  const { db } = context;
  inOneCommit(db, () => {
    seedBuiltInAgencies(context);
    const { agencies, added } = completePresets(registry);
    for (const agency of agencies) register(agency, registry);
    const include = db.prepare<[photos: number, videos: number, name: string]>(`
      UPDATE agency_inclusion SET include_photos = ?, include_videos = ?
      WHERE agency_id = (SELECT id FROM agencies WHERE name = ? COLLATE NOCASE)`);
    for (const { agency, firstInclusion } of added) {
      if (firstInclusion) include.run(Number(firstInclusion.photos), Number(firstInclusion.videos), agency.name);
    }
    correctInclusion(context, registry);
  });
}

function preset(name: keyof typeof agencyHosts, protocol: 'FTP' | 'FTPS' | 'SFTP', port: number, folder = '') {
  return { name, protocol, host: agencyHosts[name], port, username: '', folder };
}

function seedBuiltInAgencies({ db, agencyNames }: LibraryContext): void {
  agencyNames.push(...BUILT_IN_AGENCIES.keys());
  const addAgency = db.prepare('INSERT INTO agencies (name, id) VALUES (?, ?) ON CONFLICT DO NOTHING');
  for (const [name, id] of BUILT_IN_AGENCIES) addAgency.run(name, id);
  const include = db.prepare('INSERT INTO agency_inclusion (agency_id) VALUES (?) ON CONFLICT DO NOTHING');
  const addMissing = missingStatuses(db, 'Metadata');
  for (const id of STARTED_IN_FULL) {
    include.run(id);
    addMissing(id);
  }
}

/** The saved agencies with every preset that they lacked, and with the present servers of those without a login. */
function completePresets({ getPreference, savePreference }: Registry) {
  const saved = itemsOf(getPreference('agency.custom'));
  const current = saved.map((agency) => {
    if (!isRecord(agency) || agency.username) return agency;
    const known = PRESETS.find(({ agency: { name } }) => name === agency.name)?.agency;
    return known && known.host !== agency.host ? { ...agency, host: known.host } : agency;
  });
  const names = new Set(saved.map((agency) => (isRecord(agency) ? agency.name : undefined)));
  const added = PRESETS.filter(({ agency }) => !names.has(agency.name));
  const agencies = [...current, ...added.map(({ agency }) => agency)];
  if (agencies.some((agency, index) => agency !== saved[index])) savePreference('agency.custom', agencies);
  return { agencies, added };
}

/** An older library may hold an agency whose name gives the same id as another's; that must not keep it shut. */
function register(agency: unknown, { addCustomAgency }: Registry): void {
  if (!isRecord(agency) || typeof agency.name !== 'string') return;
  try {
    addCustomAgency(agency.name, false);
  } catch (error) {
    if (!(error instanceof SimilarAgencyError)) throw error;
    console.warn(`The agency "${agency.name}" was skipped: ${error.message}`);
  }
}

function correctInclusion({ db }: LibraryContext, { getPreference, savePreference }: Registry): void {
  if (!getPreference(CORRECTED_123RF)) {
    // 123RF was once set up for photos alone.
    db.prepare(`UPDATE agency_inclusion SET include_videos = 1 WHERE agency_id = '123rf'`).run();
    savePreference(CORRECTED_123RF, true);
  }
  const excludePhotos = db.prepare(`
    UPDATE agency_inclusion SET include_photos = 0
    WHERE include_photos <> 0 AND agency_id = (SELECT id FROM agencies WHERE name = ?)`);
  for (const name of videoOnlyAgencies) excludePhotos.run(name);
}
