import { VECTOR_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import type { TagRecord } from '../../integrations/media-tools/exiftool-records.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { fromUnmarkedUtf8 } from './character-sets.ts';

/** The descriptive metadata found inside a media file. Videos read by the box reader have the first four only. */
export type EmbeddedMetadata = {
  title: string;
  description: string;
  keywords: string[];
  location: string;
  category?: string;
  copyright?: string;
  creator?: string;
  /** The IPTC digital source type as found. */
  aiDisclosure?: string;
  releases?: string;
};

/**
 * The tags that hold each field, the preferred one first. Windows has its own, which every write sets anew.
 * Some programs store a text only under its language ("Title-de-DE"), without one for everybody.
 */
const TAGS = {
  title: ['Title', 'ObjectName', 'Headline', 'XPTitle', 'Title-*'],
  description: ['Description', 'Caption-Abstract', 'ImageDescription', 'XPSubject', 'Description-*'],
  keywords: ['Subject', 'Keywords'],
  windowsKeywords: ['XPKeywords'],
  location: ['City', 'State', 'Province-State', 'Country', 'Country-PrimaryLocationName'],
  category: ['Category'],
  copyright: ['Copyright', 'CopyrightNotice', 'Rights', 'Rights-*'],
  creator: ['Creator', 'Artist', 'By-line', 'Byline', 'Author'],
  aiDisclosure: ['DigitalSourceType'],
  releases: ['ModelReleaseStatus', 'PropertyReleaseStatus'],
  make: ['Make'],
} as const;

/** PostScript and PDF have their own tags of these names, for the program and for a description. */
const DUBLIN_CORE = new Set(['Creator', 'Subject']);

/** What ExifTool is asked for: every tag above that it can give. */
export const EMBEDDED_TAGS: readonly string[] = Object.values(TAGS)
  .flat()
  .filter((tag) => tag !== 'Byline' && tag !== 'Author')
  .map((tag) => (DUBLIN_CORE.has(tag) ? `XMP-dc:${tag}` : tag));

export function embeddedFields(found: TagRecord): EmbeddedMetadata {
  const tags = readable(found);
  return {
    title: metadataText(tags, TAGS.title, isVector(found) ? isUserText : undefined),
    description: metadataText(tags, TAGS.description),
    keywords: keywordsOf(tags, TAGS.keywords) ?? windowsKeywords(tags) ?? [],
    location: unique(TAGS.location.map((tag) => metadataText(tags, [tag])).filter(Boolean)).join(', '),
    category: metadataText(tags, TAGS.category),
    copyright: metadataText(tags, TAGS.copyright),
    creator: metadataText(tags, TAGS.creator),
    aiDisclosure: metadataText(tags, TAGS.aiDisclosure),
    releases: metadataText(tags, TAGS.releases),
  };
}

function readable(tags: TagRecord): TagRecord {
  const values = Object.entries(tags).map(([tag, value]) => [tag, texts(value).map(fromUnmarkedUtf8)]);
  return Object.fromEntries(values);
}

function keywordsOf(tags: TagRecord, keys: readonly string[]): string[] | null {
  const keywords = keys.flatMap((key) => texts(tags[key])).flatMap((text) => texts(text.split(/[,;]/)));
  return keywords.length > 0 ? unique(keywords) : null;
}

/** Drones use this tag for the shooting mode or their software's version. */
function windowsKeywords(tags: TagRecord): string[] | null {
  const isFromDrone = /^(?:DJI|Hasselblad)\b/i.test(metadataText(tags, TAGS.make));
  return isFromDrone ? null : keywordsOf(tags, TAGS.windowsKeywords);
}

/** The text of the first tag that has any that counts; the entries of a list are joined with ", ". */
function metadataText(tags: TagRecord, keys: readonly string[], counts: (text: string) => boolean = Boolean): string {
  return keys.map((key) => texts(tagValue(tags, key)).join(', ')).find(counts) ?? '';
}

const isVector = ({ SourceFile }: TagRecord): boolean => VECTOR_EXTENSIONS.has(extensionOf(String(SourceFile)));

/** Drawing programs give a drawing the name of its document as a title: "badge.ai", or "Untitled-1". */
const isUserText = (title: string): boolean => title !== '' && !/^untitled-\d+$|\S\.(?:ai|eps|svg)$/i.test(title);

function tagValue(tags: TagRecord, key: string): unknown {
  if (!key.endsWith('*')) return tags[key];
  return tags[Object.keys(tags).find((tag) => tag.startsWith(key.slice(0, -1))) ?? ''];
}

/** Far above what any agency takes. Longer ones are damaged, and would hold up every page that shows them. */
const LONGEST_TEXT = 50_000;
const LONGEST_LIST = 5_000;

/** A value or a list of values as trimmed texts, without the empty ones. */
export function texts(value: unknown): string[] {
  return [value]
    .flat()
    .slice(0, LONGEST_LIST)
    .filter((entry) => entry !== null && entry !== undefined)
    .map((entry) => String(entry).slice(0, LONGEST_TEXT).trim())
    .filter(Boolean);
}

export function unique(values: string[]): string[] {
  return [...new Set(values)];
}
