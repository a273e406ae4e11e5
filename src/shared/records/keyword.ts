import type { AssetMetadata } from './asset.ts';

/** How one keyword sells. */
export interface KeywordAnalyticsRow {
  /** As it is to be shown. */
  keyword: string;
  /** "0-10", "10-100", "100-500" or "500-5000". */
  frequencyBand: string;
  /** The lower, the better. */
  averagePlacement: number;
  /** 0 for the best placement of all keywords, 1 for the worst. */
  positionPercentile: number;
  /** Above 0: in demand just now. */
  trendingScore: number;
}

export interface RankedKeyword {
  /** Normalized. */
  keyword: string;
  /** How near it is to the text, at most 1. */
  score: number;
}

export interface KeywordSuggestion extends RankedKeyword {
  /** From 1. */
  rank: number;
  analytics: KeywordAnalyticsRow | null;
}

/** How far the vectors are with which suggestions are found. */
export interface EmbeddingCacheStatus {
  phase: 'unavailable' | 'idle' | 'loading-model' | 'embedding' | 'ready' | 'error';
  completed: number;
  total: number;
  percent: number;
  model?: string;
  error?: string;
}

export interface GettyLibraryStatus {
  available: boolean;
  count?: number;
  version?: string;
}

export interface GettyValidation {
  /** With every approved keyword compared with the dictionary. */
  metadata: AssetMetadata;
  /** What stands against an upload. */
  issues: string[];
  version: string;
}
