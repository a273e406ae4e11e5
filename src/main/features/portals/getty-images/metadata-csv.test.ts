/*
 * Compares the whole CSV text, header and rows, for the photo, vector and video templates. The
 * items share one metadata record, so rows differ just by what a case sets, and the title's comma
 * and quotes put the quoting to work in each case.
 */
import { expect, test } from 'vitest';
import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import { type MetadataItem, metadataCsv } from './metadata-csv.ts';

/**
 * Title and description differ so that the swapped columns show, and the location names the
 * country in German where the rows expect `Germany`.
 */
const metadata: AssetMetadata = {
  title: 'Boats, moored at "dawn"',
  description: 'Boats',
  location: 'Hamburg, Deutschland',
  gettyKeywords: ['Boat', 'Harbor'],
  gettyKeywordMappings: ['Boat', 'Harbor'].map((keyword) => ({ keyword, source: keyword, origin: 'direct' })),
  gettyDictionaryVersion: '1',
};
const item = (filename: string, more: Partial<MetadataItem> = {}): MetadataItem => ({
  filename,
  filePath: `/photos/${filename}`,
  mediaKind: 'photo',
  metadata,
  capturedAt: '',
  technical: { colorSpace: 'RGB' },
  ...more,
});

// In the first case, 23:30 at five hours behind universal time is 04:30 on the next day, hence
// 2025-03-08.
test.each([
  {
    name: 'photos: the date by universal time, empty when unknown',
    items: [item('a.jpg', { capturedAt: '2025-03-07T23:30:00-05:00' }), item('b.jpg')],
    rows: [
      'file name,created date,description,country,brief code,title,keywords',
      'a.jpg,2025-03-08,"Boats, moored at ""dawn""",Germany,,Boats,"Boat,Harbor"',
      'b.jpg,,"Boats, moored at ""dawn""",Germany,,Boats,"Boat,Harbor"',
    ],
  },
  {
    name: 'one vector makes it the vector template, also for its JPEG',
    items: [item('a.eps', { csvFilePaths: ['/photos/a.eps', '/photos/a.jpg'] }), item('b.jpg')],
    rows: [
      'file name,title,description,country,color,brief code,keywords',
      ...['a.eps', 'a.jpg', 'b.jpg'].map(
        (name) => `${name},Boats,"Boats, moored at ""dawn""",Germany,RGB,,"Boat,Harbor"`,
      ),
    ],
  },
  {
    name: 'videos',
    items: [item('a.mov', { mediaKind: 'video', metadata: { ...metadata, shotSpeed: 'Real time' } })],
    rows: [
      'file name,description,title,country,poster timecode,keywords,shot speed,date created',
      'a.mov,"Boats, moored at ""dawn""",Boats,Germany,,"Boat,Harbor",Real time,',
    ],
  },
])('$name', ({ items, rows }) => {
  // Each row ends in a carriage return and a line feed, the last one included.
  expect(metadataCsv(items)).toBe(rows.map((row) => `${row}\r\n`).join(''));
});
