/** The library's rows as SQLite gives them. Flags are 0 or 1. */
import type { DeliveryStatus } from '../../../shared/records/asset.ts';

type MediaKind = 'photo' | 'video';

/** What an asset's record takes from the program. */
export interface AssetColumns {
  id: string;
  source_path: string;
  original_filename: string;
  extension: string;
  media_kind: MediaKind;
  file_size_bytes: number | null;
  modified_at: string | null;
  created_at: string | null;
  pixel_width: number | null;
  pixel_height: number | null;
  duration_seconds: number | null;
  orientation: 'square' | 'horizontal' | 'vertical' | null;
  frame_rate: number | null;
  video_codec: string | null;
  color_space: string | null;
  captured_at: string | null;
  capture_date_source: string | null;
  camera_model: string | null;
  latitude: number | null;
  longitude: number | null;
  raw_metadata_json: string | null;
  technical_metadata_version: number | null;
  has_audio: number | null;
  audio_silent: number | null;
  is_damaged: number | null;
  is_cut: number | null;
}

export interface AssetRow extends AssetColumns {
  scanned_at: string;
}

export interface MetadataRow {
  asset_id: string;
  title: string;
  description: string;
  location: string;
  category: string;
  category_2: string;
  ai_generated: number;
  editorial: number;
  releases: string;
  price_usd: number | null;
  shot_speed: string;
  editorial_prefix: string;
  metadata_ready: number;
  extra_json: string;
  updated_at: string;
}

/** What an asset's record at one agency takes from the program. */
export interface AgencyColumns {
  asset_id: string;
  agency_id: string;
  category_1: string;
  category_2: string;
  delivery_status: DeliveryStatus;
  last_uploaded_at: string | null;
  online_at: string | null;
  morvessa_uploaded_at: string | null;
  remote_filename: string | null;
  upload_note: string | null;
}

/** An asset's record at one agency, with the agency's name. */
export type AgencyRow = Omit<AgencyColumns, 'asset_id'> & { name: string };

export interface AliasRow {
  alias_path: string;
  asset_id: string;
  file_size_bytes: number;
  modified_at: string;
  fingerprint: string;
}

export interface FingerprintRow {
  asset_id: string;
  fingerprint: string;
  version: number;
  file_size_bytes: number;
  modified_at: string;
}
