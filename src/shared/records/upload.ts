type UploadStage = 'planned' | 'waiting' | 'uploading' | 'completed' | 'failed';

/** One upload of one asset to one agency. */
export interface UploadJob {
  id: number;
  agency: string;
  stage: UploadStage;
  sourcePath: string;
  [detail: string]: unknown;
}

export type ScheduledUpload = Pick<UploadJob, 'id' | 'agency' | 'stage'>;

/** One asset at one agency, as the user or the queue names it. */
export interface UploadItem {
  sourcePath: string;
  agency: string;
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
