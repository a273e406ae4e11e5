/*
 * Builds a photo folder whose details, saves and renames arrive late, as a set of answers for the
 * stage. Two maps keyed by path carry the state: `stored` holds the metadata, `bare` the records
 * that a listing sends without details. Inspecting joins the two, saving writes to `stored`, and
 * renaming gives the record in `bare` a new key. One counter numbers the saves, and `announce`
 * tells the page of saves and renames.
 */
import { withPageChanges } from '../../src/main/features/assets/saves/page-words.ts';
import { assetAt } from '../../src/shared/records/asset.fixture.ts';
import type { AssetMetadata, AssetRecord } from '../../src/shared/records/asset.ts';
import type { Answers, Stage } from './stage.ts';

const FOLDER = '/Photos/2024/Typing';

interface SlowLibrary {
  folder: string;
  /** What each file holds, by its path. */
  stored: Map<string, AssetMetadata>;
  answers: Answers;
}

/** The pages know nothing of a photo but its name until its details are asked for, and every answer takes its time. */
export function slowLibrary(photos: number, announce: Stage['tell'] = async () => {}): SlowLibrary {
  const stored = new Map<string, AssetMetadata>();
  const bare = new Map<string, AssetRecord>();
  let revision = 0;
  for (let place = 0; place < photos; place += 1) {
    const path = `${FOLDER}/photo_${String(place).padStart(2, '0')}.jpg`;
    stored.set(path, { title: `Old ${place}`, location: `Place ${place}`, keywords: [`old ${place}`] });
    bare.set(path, assetAt(path, { url: '', detailsLoaded: false }));
  }
  const answers: Answers = {
    loadDirectory: (directory) => ({ directory, folders: [], assets: [...bare.values()] }),
    async inspectAsset(path) {
      await pause(250);
      // Looked up after the pause, so a file renamed in the meantime is answered with null under
      // its old path.
      const record = bare.get(path);
      return record
        ? { ...record, metadata: { ...stored.get(path) }, technical: {}, detailsLoaded: true, revision }
        : null;
    },
    async saveAssetMetadata(asset, { saveId, ...changes } = {}) {
      const known = stored.get(asset.path);
      // Saves of two windows may cross on their way.
      const metadata =
        known && changes.before
          ? withPageChanges(known, asset.metadata, changes)
          : structuredClone(asset.metadata ?? {});
      // Stored before the pause: a second save that starts during it finds this result as `known`,
      // whichever of the two is answered first.
      stored.set(asset.path, metadata);
      revision += 1;
      // Keeps this save's own number, since another save may raise `revision` during the pause.
      // Two overlapping saves still report 1 and 2.
      const saved = revision;
      await pause(300);
      void announce('onMetadataUpdated', { path: asset.path, metadata, revision: saved, ...(saveId && { saveId }) });
      return { ok: true, size: 2, modified: '2024-09-02T10:00:00Z', revision: saved };
    },
    async renameAsset(from, stem) {
      await new Promise((resolve) => setTimeout(resolve, 500));
      const [to, record] = [`${FOLDER}/${stem}.jpg`, bare.get(from)];
      bare.delete(from);
      if (record) bare.set(to, { ...record, path: to, id: to, name: `${stem}.jpg` });
      const renamed = [{ from, to }];
      await announce('onFilesMoved', { moves: renamed, number: 1 });
      return { ok: true, renamed };
    },
  };
  return { folder: FOLDER, stored, answers };
}

/** Up to so many milliseconds. */
function pause(longest: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, Math.random() * longest));
}
