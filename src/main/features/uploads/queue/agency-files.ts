import { parse } from 'node:path';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { routeOf } from '../../../integrations/transports/agency-routes.ts';
import type { KnownName, TransferOptions, TransferResult, Transfers } from '../../../integrations/transports/types.ts';
import type { AgencyFile, GetDatabase, Library } from '../../../persistence/operations.ts';
import type { RemoteTarget } from './remote-target.ts';
import { failureCodeOf, UploadFailure } from './upload-failure.ts';

/** A file of one job, or a table with the words of many. */
export interface SentFile extends Pick<AgencyFile, 'part' | 'agency' | 'size' | 'fingerprint'> {
  jobIds: readonly number[];
  mediaKind: 'photo' | 'video';
  path: string;
  filename: string;
  target: RemoteTarget;
  /** The user allows to send once more what this agency has. */
  isRepeat: boolean;
}

type Common = Pick<TransferOptions, 'credentials' | 'onClient'> &
  Partial<Pick<TransferOptions, 'isHeld' | 'onLog' | 'onProgress' | 'onResume' | 'signal'>>;

export type SendFile = (file: SentFile, common: Common) => Promise<TransferResult>;

interface FileDependencies {
  getDatabase: GetDatabase;
  uploadToAgency: Transfers['uploadToAgency'];
  /** Finds out what has become of the files that no job will go on with. */
  clearLeftFiles(): Promise<void>;
}

/** Sends files so that the library knows at any time what the agency has of them. */
export function createFileSender({ getDatabase, uploadToAgency, clearLeftFiles }: FileDependencies): SendFile {
  return async (file, common) => {
    const { part, jobIds, agency, size, fingerprint } = file;
    const [jobId = 0] = jobIds;
    const library = getDatabase();
    if (!library) throw new Error(ui('The library database is unavailable.'));
    const earlier = library.getAgencyFile(jobId, part);
    if (earlier?.state === 'there' || earlier?.state === 'alone') {
      return { bytesSent: earlier.size, remoteName: earlier.name, recovered: true };
    }
    const order = orderOf(file, earlier, common);
    const { folder, isDirect } = routeOf(order);
    const row = {
      part,
      agency,
      folder,
      name: order.remoteName,
      isDirect: isDirect ? 1 : 0,
      size,
      fingerprint,
    } as const;
    const note = (state: AgencyFile['state']) =>
      getDatabase()?.noteAgencyFiles(jobIds.map((id) => ({ ...row, jobId: id, state })));
    let holder = library.getNameHolder({ ...row, jobId });
    if (part === 'picture' && !earlier && holder?.isUnsettledPicture) {
      await clearLeftFiles();
      holder = library.getNameHolder({ ...row, jobId });
    }
    // A vector that is queued anew finds the JPEG of its first attempt, even where the agency has taken that over.
    if (part === 'picture' && !file.isRepeat && holder?.isAwaitingVector && holder.fingerprint === fingerprint) {
      note('there');
      return { bytesSent: size, remoteName: row.name, recovered: true };
    }
    const known = knownOf(row, holder, { earlier, isRepeat: file.isRepeat });
    let isBegun = known.own !== undefined;

    const result = await uploadToAgency({
      onProgress: () => {},
      onResume: () => {},
      ...common,
      ...order,
      known,
      onStage(stage) {
        isBegun = true;
        if (stage === 'sending') note(stage);
        else getDatabase()?.changeAgencyFiles(jobIds, part, stage === 'gone' ? null : stage);
      },
    }).catch((error) => {
      const isTaken = failureCodeOf(error) === 'duplicate' && holder?.isOfSameAsset !== 1;
      throw isTaken
        ? new UploadFailure(ui`${errorText(error)} Rename the file, then upload it again.`, 'name-taken')
        : error;
    });
    // Sent as a photo of its own, it stays whatever becomes of the vector.
    const isOfOther = !isBegun && holder?.isAlone !== 1;
    if (!common.isHeld) note(part === 'picture' && !isOfOther ? 'alone' : 'there');
    return result;
  };
}

/** A file keeps the name and the folder with which it was begun, whatever has become of the local one. */
function orderOf(file: SentFile, earlier: AgencyFile | null, { credentials }: Common) {
  const { part, jobIds, agency, mediaKind, path, filename, size, fingerprint, target } = file;
  const [jobId = 0] = jobIds;
  const remoteFolder = earlier?.folder ?? target.remoteFolder;
  const id = { file: jobId, picture: `${jobId}-jpeg`, table: parse(filename).name }[part];
  return {
    job: { id, agency, mediaKind, filename, sourcePath: path, fileSizeBytes: size, fingerprint },
    credentials,
    remoteName: earlier?.name ?? target.remoteName,
    ...(remoteFolder !== undefined && { remoteFolder }),
  };
}

/** What may be taken for the job's own, or written over. */
function knownOf(
  file: Pick<AgencyFile, 'part' | 'fingerprint' | 'isDirect'>,
  holder: ReturnType<Library['getNameHolder']>,
  { earlier, isRepeat }: { earlier: AgencyFile | null; isRepeat: boolean },
): KnownName {
  const isSame = (other: Pick<AgencyFile, 'fingerprint'>) => other.fingerprint === file.fingerprint;
  return {
    ...(earlier && { own: { stage: stageOf(earlier), size: earlier.size, isSame: isSame(earlier) } }),
    ...(holder?.isHalf && file.isDirect && { half: holder.size }),
    // The JPEG beside a vector may have been sent as a photo of its own; a removed upload may have arrived all the same.
    ...((file.part === 'picture' || holder?.isRemoved) &&
      holder &&
      !holder.isHalf &&
      isSame(holder) && { isSent: true }),
    // Cameras begin to count anew: two shoots have files of the same name.
    mayReplace: isRepeat && (!holder || holder.isOfSameAsset === 1),
  };
}

export const stageOf = ({ state }: AgencyFile) => (state === 'sending' || state === 'removing' ? state : 'naming');
