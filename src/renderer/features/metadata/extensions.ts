import type { AssetRecord } from '../../../shared/records/asset.ts';

/** What the keyword and generation tools add to the editor, where they are part of the page. */
interface EditorExtensions {
  updateMetadataCharacterCounts?: () => void;
  updateKeywordSuggestions?: (asset: AssetRecord) => void;
  /** Adds usage marks to the keyword chips under the element. */
  decorateKeywordAnalytics?: (host: HTMLElement) => void;
  /** Says for a while that these fields of a video could not be inferred. */
  showVideoInferenceHint?: (asset: AssetRecord, fields: readonly string[]) => void;
  clearVideoInferenceHint?: (asset: AssetRecord, fields: readonly string[]) => void;
}

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions extends EditorExtensions {}
}
