import { execFileSync } from 'node:child_process';
import { copyFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createAssetFixture } from '../../../main/features/assets/asset-service.fixture.ts';
import { readVideoTechnicalMetadata } from '../../../main/features/metadata/box-reader.ts';
import { readTechnicalMetadata } from '../../../main/features/metadata/technical.ts';
import { exiftool } from '../../../main/integrations/media-tools/exiftool.ts';
import { agencies } from '../../../shared/agencies/index.ts';
import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { mediaIssue } from '../../../shared/rules/media-issue.ts';
import { createRequirementChecks } from './requirements/requirement-issues.ts';

const AGENCIES = agencies.map(({ name }) => name);

const fixture = createAssetFixture();
const { folder, library } = fixture;
const assets = new Map<string, AssetRecord>();

beforeAll(async () => {
  await Promise.all([
    photo('photo.jpg', 3000, 3000),
    photo('small.jpg', 1500, 1000),
    photo('drawing.png', 3000, 3000),
    photo('pair.jpg', 3000, 2000),
    photo('ai_photo.jpg', 3000, 3000),
  ]);
  drawing('alone.eps', 'eps2write');
  copyFileSync(join(folder, 'alone.eps'), join(folder, 'pair.eps'));
  drawing('logo.ai', 'pdfwrite');
  film('clip.mov', '1920x1080', '6');
  film('short.mp4', '640x480', '2');
  copyFileSync(join(folder, 'clip.mov'), join(folder, 'news.mov'));
  fixture.readers.readTechnicalMetadata.mockImplementation(readTechnicalMetadata);
  fixture.readers.readVideoTechnicalMetadata.mockImplementation(readVideoTechnicalMetadata);
  const found = await fixture.scan();
  for (const asset of found?.assets ?? []) assets.set(asset.name, asset);
  await change('ai_photo.jpg', { aiGenerated: true });
  await change('news.mov', { editorial: true });
}, 60_000);

afterAll(async () => {
  fixture.remove();
  await exiftool.close();
});

test('each agency takes these files, or says why not; the main process never refuses what the page offers', () => {
  const inclusion = { enabled: true, photos: true, videos: true, exclusive: false };
  const checks = createRequirementChecks({
    agencyInclusion: () => Object.fromEntries(AGENCIES.map((agency) => [agency, inclusion])),
    technicalOf: () => undefined,
  });
  const messages = [...assets.values()].flatMap((asset) =>
    AGENCIES.flatMap((agency) => {
      const technical = checks.agencyIssues(asset, agency);
      const media = mediaIssue(asset, agency, 'page');
      const kind = asset.isVideo ? 'video' : 'photo';
      const refusal = library.mediaEligibilityIssue(asset.type, kind, agency, asset.path);
      if (refusal) expect(media, `${asset.name} at ${agency}: ${refusal}`).not.toBe('');
      const reason = media || technical.join(' ');
      return reason ? [`${asset.name} at ${agency}: ${reason}`] : [];
    }),
  );
  expect(messages.join('\n')).toMatchInlineSnapshot(`
    "ai_photo.jpg at Shutterstock: Shutterstock does not accept AI-generated images.
    ai_photo.jpg at Pond5: Pond5 does not accept AI-generated images.
    ai_photo.jpg at Getty Images / iStock: Getty Images / iStock does not accept AI-generated images.
    ai_photo.jpg at VideoHive: VideoHive does not accept AI-generated images.
    ai_photo.jpg at Depositphotos: Depositphotos does not accept AI-generated images.
    ai_photo.jpg at AmazingAerials: AmazingAerials does not accept AI-generated images.
    ai_photo.jpg at Storyblocks: Storyblocks accepts video footage only.
    alone.eps at Pond5: Pond5 EPS vectors require a matching JPEG preview and must be uploaded together in a ZIP file.
    alone.eps at Getty Images / iStock: Getty/iStock EPS submissions require a matching JPG/JPEG file with the same name; both files will be submitted together.
    alone.eps at VideoHive: VideoHive accepts video assets only.
    alone.eps at Dreamstime: Dreamstime vectors require a matching JPG/JPEG with the same filename stem.
    alone.eps at Depositphotos: Depositphotos vectors require a matching JPEG or PNG preview.
    alone.eps at AmazingAerials: AmazingAerials requires JPEG photos.
    alone.eps at 123RF: 123RF vectors require a JPG with the same filename next to the EPS.
    alone.eps at Storyblocks: Storyblocks accepts video footage only.
    clip.mov at AmazingAerials: AmazingAerials requires H.264 MP4 videos.
    drawing.png at Shutterstock: Shutterstock does not accept PNG still images; use JPEG, TIFF, or EPS.
    drawing.png at Getty Images / iStock: Getty/iStock requires JPEG for photo submissions; EPS illustrations need a matching JPG/JPEG companion submitted with the EPS.
    drawing.png at VideoHive: VideoHive accepts video assets only.
    drawing.png at AmazingAerials: AmazingAerials requires JPEG photos.
    drawing.png at 123RF: 123RF accepts PNG only as a secondary file next to a JPG with the same name.
    drawing.png at Storyblocks: Storyblocks accepts video footage only.
    logo.ai at Shutterstock: Shutterstock does not accept AI files for direct vector upload.
    logo.ai at Pond5: Pond5 does not accept AI files for direct vector upload.
    logo.ai at Getty Images / iStock: Getty Images / iStock does not accept AI files for direct vector upload.
    logo.ai at VideoHive: VideoHive accepts video assets only.
    logo.ai at Dreamstime: Dreamstime vectors require a matching JPG/JPEG with the same filename stem.
    logo.ai at Depositphotos: Depositphotos vectors require a matching JPEG or PNG preview.
    logo.ai at AmazingAerials: AmazingAerials requires JPEG photos.
    logo.ai at 123RF: 123RF vectors are delivered as EPS plus a same-name JPG; AI is not accepted on its own.
    logo.ai at Storyblocks: Storyblocks accepts video footage only.
    news.mov at Getty Images / iStock: Getty Images / iStock does not accept editorial videos.
    news.mov at VideoHive: VideoHive does not accept editorial assets.
    news.mov at AmazingAerials: AmazingAerials requires H.264 MP4 videos.
    pair.eps at VideoHive: VideoHive accepts video assets only.
    pair.eps at AmazingAerials: AmazingAerials requires JPEG photos.
    pair.eps at Storyblocks: Storyblocks accepts video footage only.
    photo.jpg at VideoHive: VideoHive accepts video assets only.
    photo.jpg at Storyblocks: Storyblocks accepts video footage only.
    short.mp4 at Shutterstock: Clip must be 5–60 seconds.
    short.mp4 at Adobe Stock: Clip must be 5–60 seconds.
    short.mp4 at Pond5: Clip must be 5–60 seconds.
    short.mp4 at Getty Images / iStock: Clip must be at least 5 seconds. Frame dimensions are not on the supplied supported-size list.
    short.mp4 at VideoHive: VideoHive requires at least 1920×1080 resolution.
    short.mp4 at Dreamstime: Video must be 5–60 seconds. Use standard 720p, 1080p, 4K, or 8K frame dimensions.
    short.mp4 at Depositphotos: Depositphotos videos must be 3–60 seconds long.
    short.mp4 at AmazingAerials: AmazingAerials videos must be 3840 × 2160 (4K UHD).
    short.mp4 at 123RF: 123RF requires at least 720p.
    short.mp4 at Storyblocks: Storyblocks requires an accepted HD, 4K, or 8K resolution (for example 1920 × 1080 or 3840 × 2160).
    small.jpg at Shutterstock: Photo must be at least 4 MP.
    small.jpg at Adobe Stock: Photo must be at least 4 MP.
    small.jpg at Pond5: Photo must be 2–170 MP. Both dimensions must be at least 1200 px.
    small.jpg at Getty Images / iStock: Photo must be 3–256 MP.
    small.jpg at VideoHive: VideoHive accepts video assets only.
    small.jpg at Dreamstime: Image must be at least 3 MP.
    small.jpg at Depositphotos: Depositphotos images require at least 3.8 MP.
    small.jpg at AmazingAerials: AmazingAerials photos must be at least 3000 × 3000 pixels.
    small.jpg at 123RF: 123RF images require at least 6 MP.
    small.jpg at Storyblocks: Storyblocks accepts video footage only."
  `);
});

async function photo(name: string, width: number, height: number): Promise<void> {
  const create = { width, height, channels: 3 as const, background: '#a33' };
  await sharp({ create }).withIccProfile('srgb').toFile(join(folder, name));
}

function drawing(name: string, device: string): void {
  const source = join(fixture.root, 'drawing.ps');
  writeFileSync(source, '%!PS\n<< /PageSize [5000 4000] >> setpagedevice 0 0 5000 4000 rectfill showpage\n');
  const options = ['-q', '-dBATCH', '-dNOPAUSE', `-sDEVICE=${device}`, `-sOutputFile=${join(folder, name)}`];
  execFileSync('gs', [...options, source]);
}

function film(name: string, size: string, seconds: string): void {
  const picture = ['-f', 'lavfi', '-i', `color=teal:s=${size}:r=25`, '-t', seconds];
  const encoding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...encoding, join(folder, name)]);
}

async function change(name: string, metadata: AssetMetadata): Promise<void> {
  const asset = assets.get(name);
  if (!asset) throw new Error(`The scan has not found ${name}`);
  asset.metadata = { ...asset.metadata, ...metadata };
  await fixture.metadata.saveAssetMetadata(fixture.caller, asset);
}
