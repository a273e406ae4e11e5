import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetIndex } from '../../runtime/keys.ts';

/** Draws the assets, a page at a time, in one of three views, and loads their pictures. */
export interface GalleryController {
  renderGrid(): void;
  /** The pass that draws one page of cards; the shell hands it back as `renderStandardGrid`. */
  renderLightGrid(assets: AssetRecord[]): void;
  renderLightShowcase(assets: AssetRecord[]): void;
  setViewModeBase(index: number, render?: boolean): void;
  requestCardThumbnail(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void;
  prioritizeThumbnailQueue(): void;
  observeThumbnail(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void;
  scheduleVisiblePreviewUpgrade(): void;
  /** `isDefault`: filled in by the program, so the user may still be working on another one. */
  refreshMetadataGallery(asset: AssetRecord, isDefault?: boolean): void;

  /** A card's footer for the current view. */
  renderCardDelivery(asset: AssetRecord): Node;
  assetTagText(asset: AssetRecord): string;
  formatListDuration(seconds: unknown): string;
  formatListDate(value: unknown): string;
  assetDisplayRatio(asset: AssetRecord): number;
  /** Runs a change of the list, and draws it, so that what the user looks at stays where it is. */
  changeInPlace(change: () => void): void;
  /** Fits the cards to the gallery's size. */
  resizeCards(): void;
  /** Far from the screen, items are only drawn around the active asset: call this when that has changed. */
  drawActive(): void;
  /** The assets on the current page, drawn or not, by their places in the page's list. */
  shownOrder(): AssetIndex[];
  /** Whether the gallery still shows the current list. */
  isUpToDate(): boolean;
  /** Counts the matches above the gallery when search or filters hide an asset. */
  showHidden(): void;
  setCardMediaRatioBase(card: HTMLElement, media: HTMLImageElement | HTMLVideoElement): void;
  assetBatchSizeForViewport(): number;
  finishDirectoryRender(): void;
  refreshRenderedAssetStates(): void;
  /** Brings what is drawn of one asset up to date: shape, tag, colour group and footer. */
  refreshDrawnAsset(asset: AssetRecord): void;
  focusSelectedAsset(): void;

  /** Puts an asset into the showcase's hero, with its tag; an asset that is there already stays untouched. */
  showInHero(asset: AssetRecord): void;
  /** The hero's main element for an asset. */
  showcaseMedia(asset: AssetRecord): HTMLElement;
  loadShowcaseVideoPoster(video: HTMLVideoElement, asset: AssetRecord): void;

  isHeicAsset(asset: AssetRecord): boolean;
  previewTierFor(width: number, minimum?: number): number;
  showMissingAssetPlaceholder(host: Element, asset: AssetRecord, before?: Element | null): void;
  markImagePreviewUnavailable(image: HTMLImageElement, asset: AssetRecord): void;
  loadAssetImage(image: HTMLImageElement, asset: AssetRecord, card?: HTMLElement): void;
  loadDisplayImage(image: HTMLImageElement, asset: AssetRecord): void;
  cancelDisplayImage(image: HTMLImageElement): void;

  setVideoProxyStatus(video: HTMLVideoElement, message: string): void;
  videoNeedsCompatiblePlayback(asset: AssetRecord): boolean;
  startVideoProxyFallback(video: HTMLVideoElement, asset: AssetRecord): Promise<void>;
  enableVideoProxyFallback(video: HTMLVideoElement, asset: AssetRecord): void;
  bindInsertedVideoFallbacks(element: Element): void;

  openOriginalAsset(): void;
  openSelectedVideoFullscreen(): void;
  exitActiveFullscreen(): boolean;

  /** The assets that pass search and filters, sorted: the objects themselves in a new list. */
  getVisibleAssets(): AssetRecord[];
  syncSortMenu(): void;
  syncFilterMenuBase(): void;
  syncRibbonLayout(): void;
}
