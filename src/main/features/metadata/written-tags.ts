import type { AssetMetadata } from '../../../shared/records/asset.ts';
import type { TagValues } from '../../integrations/media-tools/exiftool.ts';
import { texts, unique } from './embedded-fields.ts';

export interface WrittenFields {
  title: string;
  description: string;
  keywords: string[];
  copyright: string;
  creator: string;
}

/** The fields that go into a file: trimmed, keywords without blanks and repeats. */
export function writtenFields(metadata: AssetMetadata): WrittenFields {
  return {
    title: trimmed(metadata.title),
    description: trimmed(metadata.description),
    keywords: Array.isArray(metadata.keywords) ? unique(texts(metadata.keywords)) : [],
    copyright: trimmed(metadata.copyright),
    creator: trimmed(metadata.creator),
  };
}

/**
 * The tags that take these fields; an empty field removes its tags. Copyright and creator stay as the file
 * has them when the record does not know them at all. Texts in other languages are left alone.
 */
export function writtenTags(metadata: AssetMetadata): TagValues {
  const { title, description, keywords, copyright, creator } = writtenFields(metadata);
  return {
    'IPTC:CodedCharacterSet': 'UTF8',
    ...each(title, 'IPTC:ObjectName', 'IPTC:Headline'),
    ...each(description, 'IPTC:Caption-Abstract'),
    'IPTC:Keywords': keywords,
    ...each(title, 'XMP-dc:Title-x-default'),
    ...each(description, 'XMP-dc:Description-x-default'),
    'XMP-dc:Subject': keywords,
    ...each(title, 'XMP-photoshop:Headline'),
    ...each(description, 'IFD0:ImageDescription'),
    ...each(title, 'IFD0:XPTitle'),
    ...each(description, 'IFD0:XPSubject'),
    ...each(keywords.join('; '), 'IFD0:XPKeywords'),
    ...('copyright' in metadata &&
      each(copyright, 'IPTC:CopyrightNotice', 'XMP-dc:Rights-x-default', 'IFD0:Copyright')),
    ...('creator' in metadata && each(creator, 'IPTC:By-line', 'XMP-dc:Creator', 'IFD0:Artist')),
  };
}

function each(text: string, ...tags: string[]): TagValues {
  return Object.fromEntries(tags.map((tag) => [tag, text || null]));
}

function trimmed(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}
