import { expect, test } from 'vitest';
import * as csv123rf from './123rf-csv.ts';
import type { CsvAsset } from './csv.ts';
import * as depositphotos from './depositphotos-csv.ts';
import * as dreamstime from './dreamstime-csv.ts';
import * as storyblocks from './storyblocks-csv.ts';
import * as videoHive from './video-hive-csv.ts';

/** Quotes, a line break, a comma, non-Latin text; then a vector; then nothing but a name. */
const assets: CsvAsset[] = [
  {
    name: 'sea.jpg',
    metadata: {
      title: 'The "old" harbour,\nOtaru',
      description: '小樽運河',
      keywords: ['море', 'sea "side"'],
      location: 'Otaru, Japan',
      category: ' Art ',
      category2: 'Nature',
      editorial: true,
      matureContent: 'No ',
      releases: 'R1',
      price: '$12.50',
      priceMultiUse: 0,
    },
  },
  { name: 'Logo.EPS', metadata: { description: 'Logo', keywords: ['logo'], price: '-1', priceMultiUse: 'ten' } },
  { name: 'bare.mp4' },
];

const file = (...rows: string[]) => rows.map((row) => `${row}\r\n`).join('');

test('123RF', () => {
  expect(csv123rf.build(assets, csv123rf.photoFields)).toBe(
    file(
      '"oldfilename","123rf_filename","description","keywords","country"',
      '"sea.jpg","","小樽運河","море,sea ""side""","Japan"',
      '"Logo.EPS","","Logo","logo",""',
      '"bare.mp4","","","",""',
    ),
  );
  const keywords = Array.from({ length: 60 }, (_, index) => `k${index + 1}`);
  const many = csv123rf.build([{ name: 'a.jpg', metadata: { keywords } }], csv123rf.videoFields);
  expect(many).toContain('k49,k50"');
});

test('Depositphotos', () => {
  expect(depositphotos.build([...assets, { name: 'b.ai', remoteFilename: 'b_2.zip' }])).toBe(
    file(
      '"Filename","description","Keywords","Nudity","Editorial"',
      '"sea.jpg","The ""old"" harbour,\nOtaru","море,sea ""side""","no","yes"',
      '"Logo.zip","Logo","logo","",""',
      '"bare.mp4","","","",""',
      '"b_2.zip","","","",""',
    ),
  );
});

test('Dreamstime images', () => {
  const options = { webUsageLicense: 'yes', printUsageLicense: true, sellRights: true, srPrice: '12.50' };
  expect(dreamstime.buildImages(assets.slice(0, 2), options)).toBe(
    file(
      'Filename,Image Name,Description,Category 1,Category 2,Category 3,keywords,Free,W-EL,P-EL,SR-EL,SR-Price,Editorial,MR doc Ids,Pr Docs',
      'sea.jpg,小樽運河,"The ""old"" harbour,\nOtaru",163,146,0,"море,sea ""side""",0,0,1,1,12.5,1,,',
      'Logo.jpg,Logo,,0,0,0,logo,0,0,1,1,12.5,0,,',
    ),
  );
});

test('Dreamstime videos', () => {
  expect(dreamstime.buildVideos(assets.slice(2), { webUsageLicense: true, srPrice: 5 })).toBe(
    file(
      'Filename,Video Name,Description,Category 1,Category 2,Category 3,keywords,W-EL,SR-EL,SR-Price,Editorial,MR doc Ids,Pr Docs',
      'bare.mp4,,,0,0,0,,1,0,0,0,,',
    ),
  );
});

test.each([
  [{ dreamstimeCounterpartName: 'logo_2.jpeg', epsJpegCompanionPath: '/art/logo.jpg' }, 'logo_2.jpeg'],
  [{ epsJpegCompanionPath: 'C:\\art\\logo.JPG' }, 'logo.JPG'],
  [{}, 'drawing.v2.jpg'],
])('Dreamstime names the JPEG of a vector: %j', (companion, name) => {
  const row = dreamstime.buildImages([{ name: 'drawing.v2.ai', ...companion }]).split('\r\n')[1];
  expect(row?.split(',')[0]).toBe(name);
});

test('Storyblocks', () => {
  expect(storyblocks.build(assets)).toBe(
    file(
      '"Filename","Title","Description","Keywords","Editorial","Releases","OriginalCreatorId"',
      '"sea.jpg","The ""old"" harbour,\nOtaru","","море, sea ""side""","yes","R1",""',
      '"Logo.EPS","","","logo","no","",""',
      '"bare.mp4","","","","no","",""',
    ),
  );
});

test('VideoHive', () => {
  const [first, ...others] = assets;
  const mapped = { ...first, name: 'sea.mov', metadata: { ...first?.metadata, category: 'Business/Finance' } };
  const unanswered = ',""'.repeat(13);
  expect(videoHive.build([mapped, ...others])).toBe(
    file(
      '"Filename","Title","Description","Keywords","Category","Price: Single Use License ($USD)",' +
        '"Price: Multi-use License ($USD)","Recognisable people?","Recognisable buildings?","Releases",' +
        '"Is Motion Graphics?","AudioJungle Track (IDs)","Color","Pace","Movement","Composition","Setting",' +
        '"No. of People","Gender","Age","Ethnicity","Alpha Channel","Looped","Source Audio","Location"',
      '"sea.mov","小樽運河","The ""old"" harbour,\nOtaru","море,sea ""side""","Business, Corporate","$12.5","$0",' +
        `"","","","N"${unanswered},"Otaru, Japan"`,
      `"Logo.EPS","Logo","","logo","","","","","","","N"${unanswered},""`,
      `"bare.mp4","","","","","","","","","","N"${unanswered},""`,
    ),
  );
});

test('a file without assets is its header row', () => {
  expect(storyblocks.build(undefined)).toMatch(/^"Filename",.*"OriginalCreatorId"\r\n$/);
});
