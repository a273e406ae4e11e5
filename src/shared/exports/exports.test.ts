import { expect, test } from 'vitest';
import * as dreamstime from '../agencies/dreamstime.ts';
import { agencyNamed } from '../agencies/index.ts';
import { agencyCsvs, csvAgencies } from './agency-csvs.ts';
import { buildCsv, type CsvAsset } from './csv.ts';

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

/** With a row for each asset, also for those that the agency does not take. */
const tableOf = (agency: string, listed: readonly CsvAsset[]) =>
  buildCsv(agencyNamed(agency)?.csv?.parts()[0]?.columns ?? [], listed);

const file = (...rows: string[]) => rows.map((row) => `${row}\r\n`).join('');

test('123RF', () => {
  expect(tableOf('123RF', assets)).toBe(
    file(
      '"oldfilename","123rf_filename","description","keywords","country"',
      '"sea.jpg","","小樽運河","море,sea ""side""","Japan"',
      '"Logo.EPS","","Logo","logo",""',
      '"bare.mp4","","","",""',
    ),
  );
  const keywords = Array.from({ length: 60 }, (_, index) => `k${index + 1}`);
  const many = tableOf('123RF', [{ name: 'a.jpg', metadata: { keywords } }]);
  expect(many).toContain('k49,k50"');
});

test('Depositphotos', () => {
  expect(tableOf('Depositphotos', [...assets, { name: 'b.ai', remoteFilename: 'b_2.zip' }])).toBe(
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
  expect(tableOf('Storyblocks', assets)).toBe(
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
  expect(tableOf('VideoHive', [mapped, ...others])).toBe(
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
  expect(tableOf('Storyblocks', [])).toMatch(/^"Filename",.*"OriginalCreatorId"\r\n$/);
});

const rows = (agency: string, asset: Partial<CsvAsset>) =>
  agencyCsvs(agency, [{ name: 'a.jpg', ...asset }])
    .files.flatMap(({ content }) => content.split('\r\n'))
    .slice(1, -1);

test('Shutterstock', () => {
  const metadata = { title: 'Sea', keywords: ['a', 'b'], category: 'Art', category2: 'Arts', imageType: 'Vector' };
  expect(rows('Shutterstock', { metadata })).toEqual(['"a.jpg","Sea","a,b","Arts","yes","",""']);
  const video = {
    name: 'a.mov',
    isVideo: true,
    metadata: { description: 'Short', category: 'Abstract', editorial: false },
  };
  expect(rows('Shutterstock', video)).toEqual(['"a.mov","Short","","","","","no"']);
});

test.each([
  [{ category: 'Food and Drink' }, '7'],
  [{ category: 'Miscellaneous', category2: 'Nature' }, '5'],
  [{ category: 'Miscellaneous', adobeCategory1Id: 9, category2: 'Nature' }, '9'],
])('Adobe Stock’s category for %j', (metadata, category) =>
  expect(rows('Adobe Stock', { metadata })).toEqual([`"a.jpg","","","${category}",""`]),
);

test('Getty has a row for the JPEG of a vector too', () => {
  const vector = {
    name: 'a.EPS',
    epsJpegCompanionPath: 'C:\\art\\a.jpeg',
    technical: { captured: '' },
    created: '2024-05-17T23:30:00-05:00',
    metadata: { title: 'Long', description: 'Short', location: 'Faro, Portugal' },
  };
  const cells = '"2024-05-18","Long","Portugal","","Short",""';
  expect(rows('Getty Images / iStock', vector)).toEqual([`"a.EPS",${cells}`, `"a.jpeg",${cells}`]);
});

test('agencies without columns of their own get the general ones', () => {
  const metadata = { releases: 'Model release attached', price: 0, keywords: 'sea' as never };
  expect(rows('Toms Server', { metadata })).toEqual([
    '"a.jpg","","","","","","","","yes","no","Model release attached","","","0","no"',
  ]);
});

test('each agency gets the assets that it takes, in files of its own', () => {
  const files: CsvAsset[] = [
    { name: 'a.jpg' },
    { name: 'b.png', metadata: { aiGenerated: true } },
    { name: 'c.eps' },
    { name: 'd.mp4', isVideo: true },
  ];
  const listed = csvAgencies.map((agency) => {
    const { files: made, taken } = agencyCsvs(agency, files, {});
    return [...made.map(({ name }) => name), taken.length];
  });
  expect(listed).toEqual([
    ['ferlane-shutterstock-images.csv', 'ferlane-shutterstock-videos.csv', 3],
    ['ferlane-adobe-stock.csv', 4],
    ['ferlane-pond5.csv', 4],
    ['ferlane-getty-images-istock.csv', 4],
    ['ferlane-videohive.csv', 1],
    ['ferlane-dreamstime-images.csv', 'ferlane-dreamstime-videos.csv', 4],
    ['ferlane-depositphotos.csv', 3],
    ['ferlane-123rf-photos.csv', 'ferlane-123rf-videos.csv', 3],
    ['ferlane-storyblocks.csv', 1],
  ]);
  expect(agencyCsvs('VideoHive', files.slice(0, 3))).toEqual({ files: [], taken: [] });
});
