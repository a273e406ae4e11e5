import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetKey } from '../../runtime/keys.ts';

/** A change of one asset's metadata: only the fields that it sets. */
export type MetadataChange = (asset: AssetRecord) => Partial<AssetMetadata> | null;

/** Shows the active asset's metadata, and saves whatever is edited to the asset it was typed for. */
export interface MetadataController {
  /** The base of the action `renderInspector`. */
  renderInspectorBase(): void;
  setInspectorTextField(input: HTMLInputElement | HTMLTextAreaElement, value: unknown): void;
  /** Saves what the form holds for this asset; never fails. */
  saveMetadataForAsset(asset: AssetRecord): void;
  persistAssetMetadata(
    asset: AssetRecord,
    options?: { reportFailure?: boolean; gettyOnly?: boolean },
  ): Promise<boolean> | undefined;
  persistAssetState(asset: AssetRecord, preserveGenerated?: boolean): Promise<boolean>;
  /**
   * The one road for changes to many: loads missing details, applies the change to the current
   * records and saves them. Answers the keys that were changed.
   */
  changeAssets(keys: readonly AssetKey[], change: MetadataChange): Promise<AssetKey[]>;
  confirmUploadedStatusReset(assets: AssetRecord[], agency: string, target: string): true | Promise<boolean>;
  hydrateAssetDeliveryStates(assets?: AssetRecord[]): void;
  editorialDate(asset: AssetRecord): string;
  editorialPrefix(asset: AssetRecord, location: string): string;
  stripEditorialPrefix(title: string, prefix: string): string;
  editorialPrefixForTitle(title: string, asset: AssetRecord, location: string): string;
  addEditorialPrefixOnce(title: string, prefix: string): string;
  syncEditorialTitle(): void;
  renderKeywords(asset: AssetRecord): void;
  applyGeneratedMetadataToAsset(asset: AssetRecord, result: Record<string, unknown>): Promise<boolean>;
  beginInlineFilenameEdit(asset: AssetRecord, host: HTMLElement): void;
}
