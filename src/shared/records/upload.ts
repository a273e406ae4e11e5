import type { AssetRecord, DeliveryStatus, StoredAssetDetails, TechnicalMetadata } from './asset.ts';

export type UploadStage = 'planned' | 'waiting' | 'uploading' | 'completed' | 'failed';

/** The kind of a job's last failure; the first four stand with waiting jobs. */
export type UploadFailureCode =
  /** Held until the internet connection returns. */
  | 'network'
  /** Stopped by a pause, or by the end of the program; goes on where it was. */
  | 'paused'
  | 'interrupted'
  /** Its folder is not there: it waits until its disk is back. */
  | 'folder-away'
  /** The internet connection stayed away for an hour. */
  | 'network-timeout'
  /** Only these two may be retried by themselves. */
  | 'transfer'
  | 'agency-connection'
  | 'preflight'
  | 'eligibility'
  | 'filename'
  | 'source-changed'
  | 'credentials'
  | 'insufficient-disk-space'
  /** Already uploaded there, and the user has not allowed a repeat. */
  | 'duplicate'
  /** Another file has its name there. */
  | 'name-taken'
  | 'unsupported'
  | 'video-audio-processing'
  | 'browser-user-action';

/** One asset to be sent to one agency. All times are ISO 8601 in UTC. */
export interface UploadJob {
  id: number;
  stage: UploadStage;
  /** Null for a job that was queued to run now. */
  scheduledAt: string | null;
  /** The same for all jobs of one plan. */
  batchId: string | null;
  createdAt: string;
  startedAt: string | null;
  finishedAt: string | null;
  bytesSent: number;
  /** The last failure, or why a waiting job waits. */
  error: string | null;
  failureCode: UploadFailureCode | null;
  /** Attempts so far. */
  retryCount: number;
  /** SHA-256 of the source file at the first attempt. */
  fingerprint: string | null;
  remoteFilename: string | null;
  metadataWarning: string | null;
  networkOutageSince: string | null;
  /** 1: the user allowed a repeat of an earlier upload. */
  allowDuplicateUpload: 0 | 1;
  /** 1: a video that is sent without its sound, as the user had chosen when it was queued. */
  withoutSound: 0 | 1;
  sourcePath: string;
  filename: string;
  mediaKind: 'photo' | 'video';
  fileSizeBytes: number | null;
  agency: string;
}

/** As the pages get it. */
export interface ListedUploadJob extends UploadJob {
  /** "browser" while the job runs through an agency's web portal: it has no progress then. */
  uploadMethod: 'browser' | null;
}

/** What has become of the jobs that are not finished since an earlier answer. */
export interface UploadQueueChanges {
  /** To be given with the next question. */
  latest: number;
  /** `jobs` are all there are. */
  isWhole: boolean;
  /** Running ones are always among them. */
  jobs: ListedUploadJob[];
  /** The numbers of those that are finished or removed. */
  gone: number[];
}

/** From `from` on, up to but without `before`. */
export interface TimeSpan {
  from: string;
  before: string;
}

/** Which jobs are wanted. With years of finished uploads, ask only for what is shown. */
export interface UploadJobFilter {
  ids?: number[];
  stages?: UploadStage[];
  sourcePath?: string;
  finishedWithin?: TimeSpan;
  /** Also jobs whose time is missing. */
  finishedOutside?: TimeSpan;
  /** By the time they finished, in place of the queue's own order. */
  newestFirst?: boolean;
  limit?: number;
  offset?: number;
}

export type ScheduledUpload = Pick<UploadJob, 'id' | 'agency' | 'stage'>;

/** What the user wants to send with one click, now or at `scheduledAt`. */
export interface UploadRequest {
  files: { sourcePath: string; agencies: string[] }[];
  scheduledAt?: string;
  batchId?: string;
}

/** What became of one file of a request: a job, or a refusal, for each agency. */
export interface ScheduledFile {
  jobs: ScheduledUpload[];
  refusals: { agency: string; reason: string }[];
}

/** One asset at one agency, as the user or the queue names it. */
export interface UploadItem {
  sourcePath: string;
  agency: string;
}

export interface MovedUpload extends UploadItem {
  id: number;
}

/** An asset's stored status at one agency, from "To upload" to "Online", with a job or without. */
export interface UploadQueueItem extends UploadItem {
  filename: string;
  mediaKind: 'photo' | 'video';
  fileSizeBytes: number | null;
  status: DeliveryStatus;
  lastUploadedAt: string | null;
  /** The queue's last word on it: a failure, or why it waits. */
  note: string | null;
}

export interface UploadQueueItemFilter {
  /** Only assets marked as queued for which no planned, waiting or running job exists. */
  queuedWithoutJob?: boolean;
}

/** Everything that decides whether a file may go to an agency now. Issues are empty when there is none. */
export interface PreflightInfo extends StoredAssetDetails, UploadItem {
  filename: string;
  /** In capitals, without a dot. */
  extension: string;
  mediaKind: 'photo' | 'video';
  fileSizeBytes: number | null;
  modifiedAt: string | null;
  deliveryStatus: DeliveryStatus | undefined;
  agencyEnabled: 0 | 1;
  mediaIncluded: 0 | 1;
  /** Both of them. */
  agencyIncluded: boolean;
  exclusiveConflict: string;
  epsJpegCompanionPath: string | null;
  mediaEligibilityIssue: string | null;
  metadataIssue: string;
  filenameIssue: string;
}

/** What a look at a queued file says before its turn comes. */
export interface PreflightResult
  extends Partial<PreflightInfo>,
    Pick<AssetRecord, 'epsPreviewPath' | 'svgPreviewPath' | 'depositphotosPreviewTechnical'> {
  ok: boolean;
  fileReadable?: boolean;
  /** Only when the file's name is the reason. */
  code?: 'filename';
  reason?: string;
  /** The details of the JPEG beside a vector. */
  epsJpegTechnical?: TechnicalMetadata;
}

export type UploadPriority = 'media' | 'agency' | 'filesize';

/** The preference `uploads.settings`. Stored values may lack fields. */
export interface UploadSettings {
  /** "custom" exactly when there are criteria. */
  priorityMode: 'inserted' | 'custom';
  priorityOrder: UploadPriority[];
  /** The chosen ones; none keeps the queue's order. */
  priorityCriteria: UploadPriority[];
  agencyOrder: string[];
  maxConcurrent: number;
  maxPerAgency: number;
  /** Megabytes per second for all transfers together; 0 for no limit. */
  speedLimitMbps: number;
  retryFailed: boolean;
  notifyComplete: boolean;
}

/** One step of an upload attempt, without names, addresses, paths and accounts. */
export interface UploadDiagnosticEvent {
  at: string;
  level: string;
  event: string;
  details: Record<string, unknown>;
}

export interface UploadFailureDiagnostic {
  attempt: number;
  agency: string;
  startedAt: string;
  failedAt: string;
  events: UploadDiagnosticEvent[];
}

/** A generated CSV file. */
export interface CsvFile {
  name: string;
  content: string;
}
