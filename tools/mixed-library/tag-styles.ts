import type { TagValues } from '../../src/main/integrations/media-tools/exiftool.ts';

interface TagStyle {
  tags: TagValues;
  /** Options of ExifTool, such as an old character set. */
  options?: string[];
}

const LONG_TITLE = 'A very long title that somebody pasted from a shot list, '.repeat(9).trim();

/** How other programs and cameras leave their words, dates and places in photos; the first have none. */
export const TAG_STYLES: TagStyle[] = [
  { tags: {} },
  { tags: { 'XMP-dc:Title': 'Only in XMP, Łódź', 'XMP-dc:Subject': ['łódź', 'tram'], 'XMP-xmp:Rating': '4' } },
  {
    tags: { 'IPTC:ObjectName': 'Café au bord de l’eau'.replace('’', "'"), 'IPTC:Keywords': ['façade', 'été'] },
    options: ['-charset', 'iptc=Latin'],
  },
  {
    tags: { 'IPTC:ObjectName': 'Вечер на реке', 'IPTC:Keywords': ['река', 'вечер'] },
    options: ['-charset', 'iptc=Cyrillic'],
  },
  {
    tags: {
      'IPTC:CodedCharacterSet': 'UTF8',
      'IPTC:Keywords': ['salt, pepper', 'black; white', 'sea'],
      'XMP-dc:Subject': ['salt, pepper', 'black; white', 'sea'],
      'XMP-lr:HierarchicalSubject': ['food|spice|salt, pepper', 'nature|sea'],
    },
  },
  { tags: { 'XMP-dc:Title': LONG_TITLE, 'IPTC:ObjectName': LONG_TITLE, 'XMP-dc:Description': LONG_TITLE.repeat(5) } },
  { tags: { 'IFD0:XPTitle': 'Titled in a file manager', 'IFD0:XPKeywords': 'one; two;three', 'IFD0:XPComment': 'x' } },
  { tags: { 'ExifIFD:DateTimeOriginal': '2024:02:29 23:59:59', 'ExifIFD:OffsetTimeOriginal': '+14:00' } },
  { tags: { 'XMP-photoshop:DateCreated': '2019:12:31 00:30:00-09:30', 'XMP-dc:Title': '1.50' } },
  { tags: { 'ExifIFD:DateTimeOriginal': '0000:00:00 00:00:00', 'IFD0:ImageDescription': 'OLYMPUS DIGITAL CAMERA' } },
  { tags: { 'IFD0:Orientation#': '5', 'IFD0:Artist': 'Ann; Bo', 'IFD0:Copyright': '© 2024 Ann' } },
  { tags: { 'IFD0:Orientation#': '7', 'XMP-dc:Title-de': 'Nur auf Deutsch', 'XMP-dc:Description-de': 'Ein Satz.' } },
  { tags: { ...position(-54.8019, -68.303), 'XMP-dc:Title': 'Ushuaia', 'XMP-photoshop:City': 'Ushuaia' } },
  { tags: { ...position(-17.7134, 178.065), 'XMP-iptcExt:PersonInImage': ['Ann Example'] } },
  { tags: { ...position(0, 0), 'XMP-dc:Title': 'Null &amp; <b>Island</b>', 'XMP-dc:Subject': 'single' } },
];

function position(latitude: number, longitude: number): TagValues {
  return {
    'GPS:GPSLatitude': String(latitude),
    'GPS:GPSLatitudeRef': String(latitude),
    'GPS:GPSLongitude': String(longitude),
    'GPS:GPSLongitudeRef': String(longitude),
  };
}
