export interface ChangedFields {
  /**
   * The metadata fields that the page has changed, with what they held before (null for nothing). The others
   * stay as the library has them, since another window may have changed those. Without it all fields count.
   */
  before?: Readonly<Record<string, unknown>>;
  /** The page's own name for this save; the update that follows from it carries the name. */
  saveId?: string;
  /** The page takes a change back: a text that no longer holds what it held before stays. */
  isUndo?: boolean;
}

/** How a state save treats metadata that the library already holds. */
export interface StateSaveOptions extends ChangedFields {
  /** Keep the stored values of these fields. */
  preserveMetadataKeys?: string[];
  /** The user is still typing: the file gets the words a little later. */
  isTyping?: boolean;
}

export interface MetadataSaveResult {
  ok: boolean;
  databaseSaved?: boolean;
  /** Whether the tags were written into the file; absent after a failure. */
  embeddedMetadata?: boolean;
  companionMetadataWritten?: number;
  size?: number;
  modified?: string;
  /** Where an earlier write's leftover was preserved. */
  recoveredTempPath?: string;
  error?: string;
  /** Of a reading of the library after all that was done. */
  revision?: number;
  /** A later save of the same file was queued before this one finished. */
  superseded?: boolean;
}

export type ColorGroupResult = { ok: true; revision: number; superseded: boolean } | { ok: false; error: string };
