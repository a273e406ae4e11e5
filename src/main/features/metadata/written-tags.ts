import { isDeepStrictEqual } from 'node:util';
import type { AssetMetadata } from '../../../shared/records/asset.ts';
import type { TagValues } from '../../integrations/media-tools/exiftool.ts';
import { texts, unique } from './embedded-fields.ts';

interface WrittenField {
  tags: readonly string[];
  /** Each keyword is a value of its own. */
  isList?: true;
  /** These take the list as one text. */
  joinedTags?: readonly string[];
  /** Who made the picture: the file keeps its own until somebody enters it. */
  isOwner?: true;
}

/** Every field that goes into a file, with all its tags. Texts in other languages are left alone. */
const FIELDS = {
  title: {
    tags: ['IPTC:ObjectName', 'IPTC:Headline', 'XMP-dc:Title-x-default', 'XMP-photoshop:Headline', 'IFD0:XPTitle'],
  },
  description: {
    tags: ['IPTC:Caption-Abstract', 'XMP-dc:Description-x-default', 'IFD0:ImageDescription', 'IFD0:XPSubject'],
  },
  keywords: { tags: ['IPTC:Keywords', 'XMP-dc:Subject'], isList: true, joinedTags: ['IFD0:XPKeywords'] },
  copyright: { tags: ['IPTC:CopyrightNotice', 'XMP-dc:Rights-x-default', 'IFD0:Copyright'], isOwner: true },
  creator: { tags: ['IPTC:By-line', 'XMP-dc:Creator', 'IFD0:Artist'], isOwner: true },
} as const satisfies { [Name in keyof AssetMetadata]?: WrittenField };

type Fields = typeof FIELDS;
type Name = keyof Fields;
export type WrittenFields = { [N in Name]: Fields[N] extends { isList: true } ? string[] : string };

const fields: readonly [Name, WrittenField][] = Object.entries(FIELDS) as [Name, WrittenField][];

/** The fields that go into a file: trimmed, keywords without blanks and repeats. */
export function writtenFields(metadata: AssetMetadata): WrittenFields {
  const values = fields.map(([name, { isList }]) => [name, isList ? list(metadata[name]) : trimmed(metadata[name])]);
  return Object.fromEntries(values);
}

/** The tags that take these fields; an empty field removes its tags. */
export function writtenTags(metadata: AssetMetadata): TagValues {
  const values = writtenFields(metadata);
  const entries = fields
    .filter(([name, { isOwner }]) => !isOwner || name in metadata)
    .flatMap(([name, { tags, joinedTags = [] }]) => {
      const value = values[name];
      const text = Array.isArray(value) ? value.join('; ') : value;
      return [
        ...tags.map((tag) => [tag, Array.isArray(value) ? value : text || null]),
        ...joinedTags.map((tag) => [tag, text || null]),
      ];
    });
  return { 'IPTC:CodedCharacterSet': 'UTF8', ...Object.fromEntries(entries) };
}

/** Whether writing `wanted` would change nothing in a file that holds `inside`. */
export function holdsFields(inside: AssetMetadata, wanted: AssetMetadata): boolean {
  const [held, values] = [writtenFields(inside), writtenFields(wanted)];
  return fields.every(
    ([name, { isOwner }]) => (isOwner && !(name in wanted)) || isDeepStrictEqual(held[name], values[name]),
  );
}

/** Whether a write would leave the same words in the file. */
export const haveSameTags = (one: AssetMetadata = {}, other: AssetMetadata = {}): boolean =>
  isDeepStrictEqual(writtenFields(one), writtenFields(other));

/** Whether both have words, and the same ones. Who made a picture tells nothing: many photos share it. */
export function holdsSameWords(one: AssetMetadata = {}, other: AssetMetadata = {}): boolean {
  const [words, otherWords] = [wordsOf(one), wordsOf(other)];
  return isDeepStrictEqual(words, otherWords) && !isDeepStrictEqual(words, wordsOf({}));
}

function wordsOf(metadata: AssetMetadata): unknown[] {
  const values = writtenFields(metadata);
  return fields.flatMap(([name, { isOwner }]) => (isOwner ? [] : [values[name]]));
}

const list = (value: unknown): string[] => (Array.isArray(value) ? unique(texts(value)) : []);

function trimmed(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}
