/** The records of the companion statistics app Ferlane Insights, as the program reads them from its database. */
import type { DeliveryStatus } from './asset.ts';

/** A file of the library as it is offered for matching. Missing numbers count as 0, which is "not known". */
export interface InsightsLocalAsset {
  path: string;
  name: string;
  isVideo: boolean;
  width?: number | null | undefined;
  height?: number | null | undefined;
  /** Seconds. */
  duration?: number | null | undefined;
  fps?: number | null | undefined;
  /** Bytes. */
  fileSize?: number | null | undefined;
}

/** What the companion app can say of a file at an agency. "Gone": the agency no longer has it. */
export type InsightsStatus = 'Uploaded' | 'In review' | 'To correct' | 'Online' | 'Rejected' | 'Gone';

/**
 * What the companion app knows of one file at one agency. Fields with underscores are its columns as stored;
 * a submission has fewer of them than a published file.
 */
export interface InsightsRow {
  agency_id: unknown;
  original_filename: unknown;
  asset_type: unknown;
  title: unknown;
  description: unknown;
  keywords: unknown;
  category1?: string;
  category2?: string;
  location?: string;
  price_amount?: unknown;
  price_currency?: unknown;
  is_editorial?: unknown;
  has_model_release?: unknown;
  has_property_release?: unknown;
  is_gen_tech?: unknown;
  insightsStatus: InsightsStatus | null;
  /** Empty when unknown. */
  insightsOnlineAt: string;
  insightsUploadAt: string;
  [column: string]: unknown;
}

/** The rows that belong to one local file. */
export interface InsightsMatch {
  path: string;
  name: string;
  /** At most one for each of the companion app's agencies. */
  rows: InsightsRow[];
  /** Agencies with several different rows that fit equally well. */
  ambiguousAgencyIds: string[];
  matched: boolean;
}

export type InsightsDatabaseTest =
  { ok: true; databasePath: string; sqliteVersion: string; tables: string[] } | { ok: false; error: string };

export type InsightsMatchResult =
  | { ok: true /** Null when nothing had to be read. */; databasePath: string | null; matches: InsightsMatch[] }
  | { ok: false; error: string };

export interface InsightsStatusChange {
  path: string;
  agency: string;
  status: DeliveryStatus;
  /** The agency no longer has the file. */
  gone?: true;
}

export interface InsightsFolderCheckResult {
  ok: boolean;
  /** Files of the library that were compared. */
  checked: number;
  /** Files with a new status. */
  changed: number;
  statusChanges?: InsightsStatusChange[];
  /** The folder is being checked, or was checked in the last hours. */
  skipped?: true;
  error?: string;
}
