import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetMetadata } from '../../../shared/records/asset.ts';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { createEmbeddedMetadata } from './embedded.ts';
import { createMediaFolder, makePicture, run, tag, tagsOf } from './media.fixture.ts';

const folder = createMediaFolder();
const messageBox = vi.fn(async () => ({ response: 0, checkboxChecked: false }));
const preserveMetadataPreviews = vi.fn(async () => {});
const service = createEmbeddedMetadata({
  dialogs: { messageBox },
  windows: { focused: () => null },
  translate: (text) => text,
  preserveMetadataPreviews,
});
const write = (file: string, metadata: AssetMetadata = {}) =>
  service.writeEmbeddedImageMetadata(assetAt(file, { metadata }));
const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});

afterEach(() => void vi.clearAllMocks());
afterAll(() => exiftool.close());

const title = 'Закат над морем — длинное название, которое не помещается в старое поле';
const description = 'Пляж &amp; <море>\n“夕日” &, 1.50 €';
const keywords = ['море', 'غروب الشمس', '夕日', 'crème brûlée', '1984', 'True'];

/** What changes with any new tags, whatever they are. */
const ownOfTheFile =
  /^(?:System|File|Composite|ExifTool|QuickTime:MediaDataSize|IFD0:PreviewImageStart|SVG:MetadataID)/;
const written =
  /^(?:IPTC:(?:CodedCharacterSet|EnvelopeRecordVersion|ObjectName|Headline|Caption-Abstract|Keywords)|XMP-dc:(?:Title|Description|Subject)|XMP-photoshop:Headline|IFD0:(?:ImageDescription|XPTitle|XPSubject|XPKeywords)|XMP-x:XMPToolkit)$/;

const untouched = (tags: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(tags).filter(([name]) => !ownOfTheFile.test(name) && !written.test(name)));

test.each([
  'photo.jpg',
  'photo.png',
  'photo.webp',
  'photo.gif',
  'photo.tif',
  'photo.heic',
  'drawing.eps',
  'drawing.svg',
  'copy%c.jpg',
  'copy%c.heic',
])('%s takes words in every script and keeps its other tags', async (name) => {
  const file = await makePicture(folder, name);
  if (!name.endsWith('.svg')) {
    // Without a mark for UTF-8 these IPTC texts are stored in the old Latin character set.
    tag(file, 'IPTC:City=Zürich', 'IPTC:Credit=Jürgen', 'IFD0:Make=Canon', 'XMP-dc:Rights=© Mara', 'XMP-xmp:Rating=4');
    tag(file, 'XMP-dc:Title-x-default=Sea', 'XMP-dc:Title-de=Meer');
  }
  const before = untouched(tagsOf(file));

  const result = await write(file, { title: ` ${title} `, description, keywords: [...keywords, ' море ', ''] });

  const tags = tagsOf(file);
  expect(tags).toMatchObject({ 'XMP-dc:Title': title, 'XMP-dc:Description': description });
  expect(String(tags['XMP-dc:Subject'])).toBe(String([...keywords.slice(0, 4), 1984, true]));
  if ('IPTC:City' in tags) expect(tags).toMatchObject({ 'IPTC:ObjectName': title, 'IPTC:City': 'Zürich' });
  expect(untouched(tags)).toEqual(before);
  expect(result).toEqual({ size: readFileSync(file).length, modified: statSync(file).mtime.toISOString() });
  expect(preserveMetadataPreviews).toHaveBeenCalledOnce();

  const found = (await service.readEmbeddedRecords([file])).get(file);
  expect(found).toMatchObject({ title, description });
  expect(found?.keywords.map((keyword) => keyword.toLowerCase())).toEqual(keywords.map((word) => word.toLowerCase()));
});

test('deleted words are gone from every tag; copyright and creator stay unless the record knows them', async () => {
  const file = await makePicture(folder, 'deleted.jpg');
  const owner = [
    'IPTC:CopyrightNotice',
    'XMP-dc:Rights',
    'IFD0:Copyright',
    'IPTC:By-line',
    'XMP-dc:Creator',
    'IFD0:Artist',
  ];
  await write(file, { title, description, keywords, copyright: '© Mara', creator: 'Mara' });
  await write(file, { title: '', description: ' ', keywords: [] });
  expect(
    Object.keys(tagsOf(file))
      .filter((name) => written.test(name))
      .sort(),
  ).toEqual(['IPTC:CodedCharacterSet', 'IPTC:EnvelopeRecordVersion', 'XMP-x:XMPToolkit']);
  expect(Object.keys(tagsOf(file))).toEqual(expect.arrayContaining(owner));

  await write(file, { copyright: '', creator: '' });
  expect(Object.keys(tagsOf(file)).filter((name) => owner.includes(name))).toEqual([]);
});

test('fields come from the first tag with a text, keywords from both lists', async () => {
  const file = await makePicture(folder, 'mixed.jpg');
  tag(file, 'IPTC:ObjectName=1.50', 'XMP-dc:Subject=beach, sea;sun', 'IPTC:Keywords=sea', 'XMP-dc:Rights=Mara');
  tag(
    file,
    'IPTC:City=Munich',
    'XMP-photoshop:State=Bavaria',
    'IPTC:Province-State=Bavaria',
    'XMP-photoshop:Country=Germany',
  );
  expect((await service.readEmbeddedRecords([file])).get(file)).toMatchObject({
    title: '1.50',
    keywords: ['beach', 'sea', 'sun'],
    location: 'Munich, Bavaria, Germany',
    copyright: 'Mara',
  });
});

test('words that only Windows has written are read, so that the next write keeps them; a drone’s notes are none', async () => {
  const file = await makePicture(folder, 'windows.jpg');
  tag(file, 'IFD0:XPTitle=Вечер', 'IFD0:XPSubject=Am Fluss', 'IFD0:XPKeywords=one; two;three');
  const fields = { title: 'Вечер', description: 'Am Fluss', keywords: ['one', 'two', 'three'] };
  expect((await service.readEmbeddedRecords([file])).get(file)).toMatchObject(fields);

  tag(file, 'IFD0:Make=DJI', 'IFD0:XPKeywords=v01.09.1755;1.3.0');
  expect((await service.readEmbeddedRecords([file])).get(file)).toMatchObject({ ...fields, keywords: [] });
});

test('accents of old cameras and of programs that do not tell their character set are read and kept', async () => {
  const file = await makePicture(folder, 'travelled.jpg');
  run('exiftool', '-q', '-overwrite_original', '-charset', 'exif=Latin', '-IFD0:Copyright=© Jörg', file);
  const unmarked = ['-IPTC:ObjectName=Café', '-IPTC:Keywords=Île', '-IPTC:Keywords=Łódź', '-IPTC:Credit=Zoë'];
  run('exiftool', '-q', '-overwrite_original', '-charset', 'iptc=UTF8', ...unmarked, file);
  tag(file, 'XMP-dc:Description-de-DE=Am Fluß', 'XMP-dc:Description-fr-FR=Au fleuve');
  tag(file, 'XMP-photoshop:City=CAFÉ™', 'IFD0:Artist=JR東日本');
  const fields = {
    title: 'Café',
    keywords: ['Île', 'Łódź'],
    copyright: '© Jörg',
    description: 'Am Fluß',
    creator: 'JR東日本',
    location: 'CAFÉ™',
  };
  const read = async () => (await service.readEmbeddedRecords([file])).get(file);
  expect(await read()).toMatchObject(fields);

  await write(file, fields);
  expect(await read()).toMatchObject(fields);
  expect(tagsOf(file)).toMatchObject({ 'IPTC:Credit': 'Zoë', 'IFD0:Copyright': '© Jörg' });
});

test('neither the program that made a drawing nor its description are taken for words of the user', async () => {
  const file = await makePicture(folder, 'exported.eps');
  tag(file, 'PostScript:Subject=A red flower, on white');
  expect(tagsOf(file)).toHaveProperty('PostScript:Creator', expect.stringContaining('Ghostscript'));
  expect((await service.readEmbeddedRecords([file])).get(file)).toMatchObject({ creator: '', keywords: [] });
});

test('the name of a drawing’s document is no title; what the user has written in another tag is', async () => {
  const file = await makePicture(folder, 'drawn.eps');
  const titleOf = async (path: string) => (await service.readEmbeddedRecord(path))?.title;
  for (const name of ['fresh badge.ai', 'Untitled-12']) {
    tag(file, `PostScript:Title=${name}`, 'IPTC:ObjectName=');
    expect(await titleOf(file)).toBe('');
    tag(file, 'IPTC:ObjectName=Roses');
    expect(await titleOf(file)).toBe('Roses');
  }
  for (const written of ['Icons as .svg', 'Untitled-12 and others']) {
    tag(file, `PostScript:Title=${written}`);
    expect(await titleOf(file)).toBe(written);
  }
  const photo = await makePicture(folder, 'phone.jpg');
  tag(photo, 'XMP-dc:Title=A phone with the logo of Painter.ai');
  expect(await titleOf(photo)).toContain('Painter.ai');
});

test.runIf(process.platform === 'linux').each(['marked.jpg', 'marked.svg'])(
  'marks that the system keeps beside %s outlast a write',
  async (name) => {
    const file = await makePicture(folder, name);
    const marked = [file, 'user.note', 'Dune'];
    const call = (code: string) =>
      run('perl', '-e', `require "sys/syscall.ph"; my ($file, $name, $value) = @ARGV; ${code}`, ...marked);
    call('syscall(&SYS_setxattr, $file, $name, $value, 4, 0) == 0 or die $!');
    await write(file, { title });
    expect(call('syscall(&SYS_getxattr, $file, $name, my $found = " " x 9, 9); print $found')).toContain('Dune');
  },
);

test('a name with a line break gets its words like any other, or says why not', async () => {
  const options = '-Title=changed\n-overwrite_original\r';
  const file = await makePicture(folder, `a\\b % "夕日"\n${options}.jpg`);
  await write(file, { title, description });
  expect((await service.readEmbeddedRecords([file])).get(file)).toMatchObject({ title, description });

  const unnamable = await makePicture(folder, `5 $\n${options}.jpg`);
  await expect(write(unnamable, { title })).rejects.toThrow('Its name holds a line break');
  expect((await service.readEmbeddedRecords([unnamable, file])).size).toBe(2);
});

test('a write keeps the time of the file, also within one second', async () => {
  const file = await makePicture(folder, 'burst.jpg');
  utimesSync(file, 1_700_000_000, 1_700_000_000.318);
  expect(await write(file, { title })).toMatchObject({
    modified: '2023-11-14T22:13:20.318Z',
  });
});

test('broken files leave a warning each and do not keep the others from being read', async () => {
  const good = await makePicture(folder, 'good.jpg');
  tag(good, 'IPTC:ObjectName=Café');
  const cut = join(folder, 'cut.jpg');
  copyFileSync(good, cut);
  truncateSync(cut, readFileSync(cut).length - 200);
  const [empty, text] = [join(folder, 'empty.jpg'), join(folder, 'text.png')];
  writeFileSync(empty, '');
  writeFileSync(text, 'no picture');

  const found = await service.readEmbeddedRecords([empty, good, text, cut]);
  expect([...found].map(([file, { title }]) => [basename(file), title]).sort()).toEqual([
    ['cut.jpg', 'Café'],
    ['good.jpg', 'Café'],
    ['text.png', ''],
  ]);
  expect(warnings.mock.calls.map(([start]) => start)).toEqual(['Unable to read embedded metadata for empty.jpg:']);
  await expect(write(empty, { title })).rejects.toThrow();
  expect(readFileSync(empty)).toHaveLength(0);
});

test('writes of one file run in order', async () => {
  const file = await makePicture(folder, 'busy.jpg');
  const writes = ['one', 'two', 'three'].map((title) => write(file, { title }));
  await Promise.all(writes);
  expect(tagsOf(file)['XMP-dc:Title']).toBe('three');
});

test.each(['drawing.ai', 'video.mp4'])('%s takes no metadata', async (name) => {
  await expect(write(join(folder, name))).rejects.toThrow(
    'Embedded metadata writing is supported for image assets only.',
  );
});

test('a leftover of an interrupted write is kept aside once the user agrees', async () => {
  const file = await makePicture(folder, 'interrupted.jpg');
  const leftover = `${file}_exiftool_tmp`;
  writeFileSync(leftover, 'half a photo');

  await expect(write(file, { title })).rejects.toThrow('Writing image metadata was postponed.');
  const nextStart = service.discardInterruptedWrite(file, new Date(Date.now() + 5000).toISOString());
  await expect(nextStart).rejects.toThrow('Another program');
  expect(readFileSync(leftover, 'utf8')).toBe('half a photo');

  messageBox.mockResolvedValueOnce({ response: 1, checkboxChecked: false });
  const { recoveredTempPath = '' } = await write(file, { title });
  expect(recoveredTempPath).toMatch(/interrupted\.jpg_exiftool_tmp\.ferlane-recovery-[\da-f-]{36}$/);
  expect(readFileSync(recoveredTempPath, 'utf8')).toBe('half a photo');
  expect(tagsOf(file)['XMP-dc:Title']).toBe(title);
  expect(readdirSync(folder).filter((name) => name.startsWith('interrupted'))).toHaveLength(2);
});

test.each([
  ['harbour.jpg', '_exiftool_tmp'],
  ['harbour %c.jpg', '_exiftool_tmp'],
  ['quay %c.jpg', '_exiftool_tmp_exiftool_tmp'],
])('nothing is written through a link that lies beside %s with the end %s', async (name, end) => {
  const file = await makePicture(folder, name);
  const startFile = join(folder, 'of another program');
  symlinkSync(startFile, `${file}${end}`);
  const before = readFileSync(file);
  await expect(write(file, { title: 'touch /tmp/x' })).rejects.toThrow(/temporary file/i);
  expect(existsSync(startFile)).toBe(false);
  expect(readFileSync(file)).toEqual(before);
});

test('nothing is written through a link in a folder that has the name of the unfinished file', async () => {
  const file = await makePicture(folder, 'jetty.jpg');
  const startFile = join(folder, 'start file');
  mkdirSync(`${file}_exiftool_tmp`);
  symlinkSync(startFile, join(`${file}_exiftool_tmp`, 'jetty.jpg'));
  await expect(write(file, { title: 'touch /tmp/x' })).rejects.toThrow(/temporary file/i);
  expect(existsSync(startFile)).toBe(false);
});
