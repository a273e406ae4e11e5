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
