/*
 * Offers other features a function that rebuilds agency CSV files from past upload jobs. It keeps
 * the finished jobs, groups them by agency, turns each distinct upload into an asset with its
 * current metadata and passes each group to `agencyCsvs`.
 */
import { agencyCsvs } from '../../../shared/exports/agency-csvs.ts';
import type { CsvAsset } from '../../../shared/exports/csv.ts';
import type { CsvFile, UploadJob } from '../../../shared/records/upload.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { dreamstimeOptions } from './export-csv.ts';

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Each agency's CSV files for these uploads, of which only finished ones count. */
    ferlaneBuildPreviousUploadCSVs?: (jobs: readonly UploadJob[]) => Promise<(CsvFile & { agency: string })[]>;
  }
}

const VECTOR = /\.(?:eps|svg|ai)$/i;

export function offerPreviousUploads({ api, extensions }: WorkspaceContext): void {
  extensions.ferlaneBuildPreviousUploadCSVs = async (jobs) => {
    const finished = jobs.filter((job) => job?.sourcePath && job.agency && job.stage === 'completed');
    const byAgency = new Map<string, Map<string, CsvAsset>>();
    for (const job of finished) {
      const assets = byAgency.get(job.agency) ?? new Map<string, CsvAsset>();
      byAgency.set(job.agency, assets);
      // The same file sent under two remote names stays two rows, while a repeated job gives one.
      // The zero character cannot occur in a path, so it keeps the two parts apart.
      const sent = `${job.sourcePath}\0${job.remoteFilename}`;
      if (!assets.has(sent)) assets.set(sent, await uploadedAsset(api, job));
    }
    // Loaded once, and only if a Dreamstime upload is among the jobs.
    const options = byAgency.has('Dreamstime') ? await dreamstimeOptions(api) : undefined;
    return [...byAgency].flatMap(([agency, assets]) =>
      agencyCsvs(agency, [...assets.values()], options).files.map((file) => ({ ...file, agency })),
    );
  };
}

/** The file under the name that the agency has it by, with the words that it has now. */
async function uploadedAsset(api: WorkspaceContext['api'], job: UploadJob): Promise<CsvAsset> {
  const { sourcePath, agency, filename, remoteFilename } = job;
  const state = await api.getAssetState(sourcePath);
  // A package has a name of its own.
  const name = (agency !== 'Depositphotos' && remoteFilename) || filename;
  // Without a stored state the asset keeps its name and gets empty metadata, so its row is not
  // lost.
  const asset: CsvAsset = { name, isVideo: job.mediaKind === 'video', metadata: state?.metadata ?? {} };
  if (agency === 'Depositphotos') asset.remoteFilename = remoteFilename;
  if (agency !== 'Dreamstime' || !VECTOR.test(name)) return asset;
  const { epsJpegCompanionPath } = await api.preflightUploadItem({ sourcePath, agency });
  const extension = /\.[^./\\]+$/.exec(epsJpegCompanionPath ?? '')?.[0].toLowerCase();
  // With a companion /p/Logo.JPEG the name logo_2.eps becomes logo_2.jpeg: the stem that the
  // agency knows with the companion's extension.
  if (extension) asset.dreamstimeCounterpartName = name.replace(/(?:\.[^.]*)?$/, extension);
  return asset;
}
