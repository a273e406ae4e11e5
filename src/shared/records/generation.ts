import type { AssetRecord } from './asset.ts';

/**
 * How the server is to write an asset's metadata. It travels and is stored as it stands here, so names and
 * values are those that the server knows. (A type, not an interface: it is laid into metadata and requests.)
 */
export type AiSettings = {
  /** Getty keywords too; they cost more. */
  generateGetty: boolean;
  keywordMin: number;
  keywordMax: number;
  photoAnalysisSize: string;
  /** 3, 6, 9, 12 or 16; it decides the price of a video. */
  videoStills: number;
  includeLocation: boolean;
  guessLocation: boolean;
  includeSimilarAreas: boolean;
  checkForLogos: boolean;
  synonymInclusion: string;
  keywordMix: string;
  includeTwoWordKeywords: boolean;
  includeThreeWordKeywords: boolean;
  priorityKeywords: string;
  avoidTerms: string;
  language: string;
  style: string;
  /** Of one request, never stored: only Getty keywords are wanted. */
  generationMode?: 'getty';
};

/** Where a generation is: "preparing", a state of the server's job, or "rate_wait". */
export interface GenerationStatusEvent {
  /** Where the asset is now. */
  assetPath: string;
  state: string;
}

/** Of a generation that another window has asked for; the last state is "ended". */
export interface GenerationElsewhere extends GenerationStatusEvent {
  /** That window has closed before it could save the result: the workspace does. */
  orphan?: { asset: AssetRecord; result: GenerationResult };
}

/** How long the steps of a generation took, in milliseconds. */
export interface GenerationTimings {
  /** An earlier request for the same asset was taken up again. */
  resumed?: boolean;
  admission_wait_ms?: number;
  preparation_ms?: number;
  upload_submit_ms?: number;
  poll_wait_ms?: number;
  result_requests_ms?: number;
  history_save_ms?: number;
  metadata_save_ms?: number;
  main_total_ms?: number;
  end_to_end_ms?: number;
}

/** "completed" lets the server forget the result: it is told only once the asset is saved. */
export type GenerationOutcome = 'completed' | 'failed' | 'local_save_failed';

export interface GenerationTimingReport extends GenerationTimings {
  outcome: GenerationOutcome;
}

export interface GenerationUsage {
  inputTokens?: number;
  cachedInputTokens?: number;
  outputTokens?: number;
  totalTokens?: number;
  estimatedCostUsd?: number;
}

/** The generated fields as the server sent them, and what became of the job. */
export interface GenerationResult {
  [generatedField: string]: unknown;
  jobId: string;
  /** Where the asset is now; it may have been moved since it was asked for. */
  assetPath: string;
  historyId: number | string;
  historySaved: true;
  credits?: number | null;
  usage?: GenerationUsage;
  clientTimings: GenerationTimings;
}

/** What a failed generation carries beside its message. */
export interface GenerationFailure {
  /** The server's reason; "batch_stopped" when an earlier failure stopped the rest of the click. */
  code?: string;
  /** The server may hold a job for the request, or has finished one: nobody can say that it cost nothing. */
  mayBeCharged?: boolean;
}

/** All assets of one click, once every one has come to its end. */
export interface BatchTimingReport {
  batch_id: string;
  elapsed_ms: number;
  items: {
    index: number;
    kind: 'photo' | 'video';
    started_ms: number;
    finished_ms: number;
    outcome: 'completed' | 'skipped' | 'failed';
    job_id?: string;
  }[];
}

/** Prices in units, of which a credit has a thousand. */
export interface GenerationPricing {
  units_per_credit: number;
  image_units: number;
  getty_units: number;
  /** By the number of stills: "3", "6", "9", "12" and "16". */
  video_units: Record<string, number>;
}

/** One AI metadata generation as the library keeps it. */
export interface AiGenerationRecord {
  id: number;
  generatedAt: string;
  assetName: string;
  assetPath: string;
  mediaType: string;
  model: string;
  settings: Record<string, unknown>;
  output: Record<string, unknown>;
  inputTokens: number;
  cachedInputTokens: number;
  outputTokens: number;
  totalTokens: number;
  estimatedCostUsd: number;
  credits: number | null;
}

export interface AiGenerationHistory {
  newest: AiGenerationRecord[];
  /** Of all generations, also of those that are not among the newest. */
  count: number;
  credits: number;
}
