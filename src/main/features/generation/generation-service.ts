import { join } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type {
  AiSettings,
  GenerationElsewhere,
  GenerationOutcome,
  GenerationResult,
  GenerationTimingReport,
  GenerationTimings,
} from '../../../shared/records/generation.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { Caller, WorkspaceGroup } from '../../ipc/caller.ts';
import type { PageMessages } from '../../ipc/page-messages.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import { type Patience, throughBreaks } from './breaks.ts';
import { createGenerationClient, FailedJobError, type GeneratedJob, markCharge } from './generation-client.ts';
import { generationContext, hasAllWords } from './generation-context.ts';
import { type AdmissionGuard, createGenerationGate } from './generation-gate.ts';
import { createGenerationPrices } from './generation-prices.ts';
import { enforceImageBudget } from './image-budget.ts';
import { createOperationStore } from './operation-store.ts';
import { createBatchStatusPoller } from './status-poller.ts';
import { timed } from './timed.ts';
import { cleanTiming, createTimingFile } from './timing-reports.ts';
import type { GenerationRequest, GetAccountId, LocatedFile } from './types.ts';
import { createVisualInputs, type VisualDependencies } from './visual-inputs.ts';

export interface GenerationDependencies extends VisualDependencies {
  userData: string;
  request: GenerationRequest;
  getAccountId: GetAccountId;
  getDatabase: GetDatabase;
  messages: Pick<PageMessages, 'to' | 'toOthers'>;
  /** The file that a path names now. It may be moved while its generation is under way. */
  fileAt(path: string): LocatedFile;
  /** Work during which the file stays where it is. */
  holdFile<Result>(file: LocatedFile, work: () => Promise<Result>): Promise<Result>;
  /** When a new job's state is first asked for, and how often then. */
  polling?: { initialDelayMs: number; intervalMs: number };
  patience?: Patience;
}

export interface GenerationService {
  handlers: WorkspaceGroup<'generation'>;
  refreshGenerationPricing(): Promise<unknown>;
  /** A generation waits or runs. */
  isGenerating(): boolean;
}

interface Request {
  caller: Caller;
  asset: AssetRecord;
  settings: Partial<AiSettings>;
  file: LocatedFile;
}

/** Lets the server write metadata. A result is the user's as soon as it is charged: it survives everything until it is saved. */
export function createGenerationService(dependencies: GenerationDependencies): GenerationService {
  const { userData, request, getAccountId, getDatabase, messages, fileAt, holdFile, polling, patience } = dependencies;
  /** A question can be asked again: a short break fails nothing. */
  const ask: GenerationRequest = (action, body) => throughBreaks(() => request(action, body), patience);
  const gate = createGenerationGate({ request: ask, getAccountId });
  const client = createGenerationClient({
    store: createOperationStore({ statePath: join(userData, 'pending-ai-jobs.json'), getDatabase }),
    poller: createBatchStatusPoller({ request: ask, getAccountId, ...polling }),
    request,
    getAccountId,
    beforeSubmit: gate.beforeSubmit,
    patience,
  });
  const getPrices = createGenerationPrices({ request, getAccountId });
  const createImages = createVisualInputs(dependencies);
  const appendTiming = createTimingFile(join(userData, 'ai-timings.jsonl'));
  /** Every request that waits or runs, with its state. */
  const underWay = new Map<Request, string>();

  /** All windows show the same photos as being written. */
  function tellOthers(asked: Request, state: string, more: Partial<GenerationElsewhere> = {}): void {
    const { caller, file } = asked;
    if (state === 'ended') underWay.delete(asked);
    else underWay.set(asked, state);
    messages.toOthers(caller.window, 'onGenerationElsewhere', { assetPath: file.path, state, ...more });
  }

  async function generate(asked: Request, guard: AdmissionGuard): Promise<GenerationResult> {
    const { caller, asset, settings, file } = asked;
    if (!asset?.path || asset.unavailable) throw new Error(ui('An available asset is required.'));
    const started = performance.now();
    const spent = { preparation_ms: 0, history_save_ms: 0 };
    const say = (state: string) => {
      messages.to(caller.window, 'onAiGenerationStatus', { assetPath: file.path, state });
      tellOthers(asked, state);
    };
    const measured = (timings: GenerationTimings): GenerationTimings => ({
      ...timings,
      ...spent,
      main_total_ms: performance.now() - started,
    });
    say('preparing');
    let job: GeneratedJob | null = null;
    try {
      job = await client.generate({
        file,
        assetPath: asset.path,
        guard,
        onStatus: say,
        prepare: () => timed(spent, 'preparation_ms', () => prepare(asked)),
      });
      checkGetty(job, settings);
      const historyId = await timed(spent, 'history_save_ms', () => saveHistory(asked, job as GeneratedJob));
      const { id: jobId, metadata, usage, credits, clientTimings } = job;
      return {
        ...metadata,
        ...(usage && { usage }),
        ...(credits !== undefined && { credits }),
        jobId,
        assetPath: file.path,
        historyId,
        historySaved: true,
        clientTimings: measured(clientTimings),
      };
    } catch (error) {
      if (job) reportFailure(job.id, 'local_save_failed', measured(job.clientTimings));
      else if (error instanceof FailedJobError) reportFailure(error.jobId, 'failed', measured(error.clientTimings));
      throw job ? markCharge(error) : error;
    }
  }

  async function prepare({ asset, settings, file }: Request) {
    const isForGetty = settings.generationMode === 'getty';
    const images =
      isForGetty && hasAllWords(asset)
        ? []
        : await holdFile(file, () =>
            createImages({ ...asset, path: file.path }, settings.photoAnalysisSize, settings.videoStills),
          );
    enforceImageBudget(images);
    return { settings, context: generationContext(asset, isForGetty), images };
  }

  async function saveHistory({ asset, settings, file }: Request, job: GeneratedJob): Promise<number | string> {
    const { operation, metadata, model, credits, usage } = job;
    try {
      return await client.saveHistory(job, () =>
        getDatabase()?.recordAiGeneration(
          {
            ...usage,
            assetName: asset.name,
            assetPath: file.path,
            mediaType: asset.isVideo ? 'video' : 'image',
            model: model ?? '',
            settings: operation.settings_snapshot ?? settings,
            output: metadata,
            credits: credits ?? null,
          },
          operation.operation_id,
        ),
      );
    } catch (error) {
      console.warn('[AI generation] Unable to record the history:', errorText(error));
      throw new Error(
        ui('Metadata is saved on the server, but local saving failed. Retry to retrieve it without another charge.'),
      );
    }
  }

  function reportFailure(jobId: string, outcome: GenerationOutcome, timings: GenerationTimings): void {
    reportTiming(jobId, { ...timings, outcome }).catch(() => {});
  }

  async function reportTiming(jobId: string, report: GenerationTimingReport): Promise<{ ok: true }> {
    const timings = cleanTiming(jobId, report);
    if (timings.outcome === 'completed') {
      await client.complete(jobId).catch((error: unknown) => {
        console.warn('[AI generation] Acknowledgement pending; recovery record retained.', errorText(error));
      });
    }
    await appendTiming(jobId, timings);
    await request('timings', { job_id: jobId, timings }).catch(() => {
      console.warn('[AI timing] Server timing report unavailable; local record retained.');
    });
    return { ok: true };
  }

  return {
    refreshGenerationPricing: getPrices,
    isGenerating: () => underWay.size > 0,
    handlers: {
      async generateAiMetadata(caller, asset, settings = {}, batchId) {
        // At once: while it waits for its turn, the path may become another file's.
        const asked = { caller, asset, settings, file: fileAt(asset?.path ?? '') };
        let orphan: GenerationElsewhere['orphan'];
        tellOthers(asked, 'queued');
        try {
          const result = await gate.run((guard) => generate(asked, guard), { batchId, owner: caller.window.id });
          // Getty keywords alone belong to the words for which they were chosen: they wait for the next click.
          if (caller.window.isDestroyed() && settings.generationMode !== 'getty') orphan = { asset, result };
          return result;
        } finally {
          tellOthers(asked, 'ended', orphan && { orphan });
        }
      },
      getGenerationsElsewhere: ({ window }) =>
        [...underWay]
          .filter(([{ caller }]) => caller.window.id !== window.id)
          .map(([{ file }, state]) => ({ assetPath: file.path, state })),
      getAiGenerationPricing: getPrices,
      getAiGenerationHistory() {
        const library = getDatabase();
        const totals = library?.getAiGenerationTotals() ?? { count: 0, credits: 0 };
        return { newest: library?.getAiGenerationHistory(100) ?? [], ...totals };
      },
      reportAiGenerationTiming: (_caller, jobId, timings) => reportTiming(jobId, timings),
      reportAiBatchTiming: (_caller, report) => request('batch-timings', { ...report }),
    },
  };
}

/** The result may be that of an earlier request, which wanted something else. */
function checkGetty({ metadata }: GeneratedJob, { generationMode, generateGetty }: Partial<AiSettings>): void {
  if (generationMode === 'getty' && metadata.gettyOnly !== true) {
    throw new Error(
      ui(
        'A previous ordinary metadata operation is pending for this asset. Retrieve it with Generate metadata before creating Getty keywords.',
      ),
    );
  }
  if (generateGetty === true && !Array.isArray(metadata.gettyKeywordMappings)) {
    throw new Error(
      ui(
        'The recovered result does not include Getty keywords. Complete the previous operation before retrying with Getty enabled.',
      ),
    );
  }
}
