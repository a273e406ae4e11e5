import { ui } from '../../../../shared/ui.ts';

/** A line of the reference; some begin with a bold word. */
export type ReferenceLine = string | readonly [lead: string, text: string];

type Topic =
  | 'ai'
  | 'image'
  | 'vector'
  | 'icon'
  | 'iconSheet'
  | 'encoding'
  | 'resolution'
  | 'duration'
  | 'frameRate'
  | 'videoAudio'
  | 'videoColor'
  | 'audio';

/** What an agency publishes about a topic; it is missing where nothing is known. */
type AgencyReference = { agency: string } & { [Name in Topic]?: readonly ReferenceLine[] };

export const referenceTopics: readonly (readonly [topic: Topic, type: string, requirement: string])[] = [
  // With a mark that nobody sees: the file type AI is called the same in every language.
  ['ai', ui('AI\u2060'), ui('Generative AI')],
  ['image', ui('Image'), ui('Formats, color, dimensions and size')],
  ['vector', ui('Vector'), ui('Formats, artwork and preview')],
  ['icon', ui('Icon'), ui('Individual icon')],
  ['iconSheet', ui('Icon'), ui('Icon sheet')],
  ['encoding', ui('Video'), ui('Container, codec and encoding')],
  ['resolution', ui('Video'), ui('Resolution')],
  ['duration', ui('Video'), ui('Duration and file size')],
  ['frameRate', ui('Video'), ui('Frame rate')],
  ['videoAudio', ui('Video'), ui('Audio')],
  ['videoColor', ui('Video'), ui('Image and color')],
  ['audio', ui('Audio'), ui('Formats and limits')],
];

/** For reading only: the checks have limits of their own. */
export const agencyReference: readonly AgencyReference[] = [
  {
    agency: '123RF',
    ai: [ui('Accepted as its own content type.')],
    image: [
      [ui('Formats:'), ui('JPEG; PNG only beside a JPEG with the same name.')],
      ui('At least 6 MP; maximum 60 MB.'),
    ],
    vector: [
      [ui('Formats:'), ui('EPS with a JPG of the same name; SVG only beside an EPS.')],
      [ui('EPS:'), ui('Illustrator 8 compatible, not flattened; maximum 20 MB.')],
      [ui('JPG:'), ui('at least 1600 × 1600 px, saved at 80% quality or more.')],
    ],
    encoding: [ui('MOV, WMV, MP4 or AVI.')],
    resolution: [ui('At least 720p.')],
    duration: [ui('Up to 120 seconds; maximum 4 GB.')],
    videoColor: ['—'],
  },
  {
    agency: 'Adobe Stock',
    ai: [ui('Accepted.')],
    image: [ui('4–100 MP; maximum file size 45 MB.'), ui('sRGB recommended.')],
    vector: [ui('AI, EPS or SVG in RGB; artboard 15–65 MP; maximum 45 MB.')],
    icon: [ui('50–4,000 px.')],
    iconSheet: [ui('1,000–4,000 px.')],
    encoding: [ui('MOV, MPG or MP4.')],
    resolution: [ui('At least 1920×1080.')],
    duration: [ui('5–60 seconds; maximum 3,900 MB.')],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 50, 59.94, or 60 fps.')],
  },
  {
    agency: 'AmazingAerials',
    ai: [ui('Not accepted.')],
    image: [ui('JPEG only; at least 3000 × 3000 px; maximum 45 MB.')],
    encoding: [ui('MP4 container with H.264 video. HEVC is not accepted.')],
    resolution: [ui('4K UHD only: 3840 × 2160 (landscape) or 2160 × 3840 (portrait).')],
    duration: [ui('5–60 seconds; maximum 1 GB.')],
  },
  {
    agency: 'Depositphotos',
    ai: [ui('Not accepted.')],
    image: [ui('JPEG/JPG/PNG in RGB; at least 3.8 MP (2400 × 1600 example); maximum 50 MB.')],
    vector: [
      ui(
        'AI or EPS, zipped with a matching preview of at least 3.8 MP; ZIP maximum 50 MB. Ferlane creates this ZIP automatically.',
      ),
    ],
    encoding: [
      [ui('Container:'), ui('ASF, AVI, DV, FLV, MOV, MPEG/MPG, WMV or MP4.')],
      [ui('Codec:'), ui('Photo JPEG, Motion JPEG, DV, H.264, MPEG-1, MPEG-2, MPEG-4, WMV or FLV.')],
    ],
    resolution: [ui('At least 320 × 240 pixels; no maximum resolution.')],
    duration: [ui('3–60 seconds; maximum 4096 MB.')],
    frameRate: [ui('23.976, 24, 25, 29.97, 30, 50, 59.93, or 60 FPS, matching the video format.')],
    videoAudio: [ui('Scene audio is accepted.')],
    audio: [ui('WAV, MP3, AIF/AIFF; 16/24 bit; 44.1/48 kHz; up to 10 minutes and 1 GB.')],
  },
  {
    agency: 'Dreamstime',
    ai: [ui('Accepted if identified.')],
    image: [ui('JPEG in RGB; at least 3 MP; maximum 1 GB.'), ui('Upload to the FTP root.')],
    encoding: [ui('MOV preferred; MPEG-4 / H.264 is also processed.'), ui('Upload to /video.')],
    resolution: [ui('Standard frame sizes from 720p to 8K.')],
    duration: [ui('5–60 seconds.')],
    videoAudio: ['—'],
  },
  {
    agency: 'Getty Images / iStock',
    ai: [ui('Not accepted.')],
    image: [ui('JPEG in RGB; 3–256 MP.')],
    vector: [ui('EPS (CS6 compatible) with a JPEG of the same name, at least 1900 × 2800 px.')],
    encoding: [ui('Apple ProRes 422, 422 HQ, 422 LT or 4444 in MOV; H.264 or H.265 in MP4 or MOV.')],
    resolution: [
      [ui('Landscape:'), ui('4096×2304, 4096×2160, 3840×2160, 1920×1080, 1280×720.')],
      [ui('Portrait:'), ui('2304×4096, 2160×4096, 2160×3840, 1080×1920, 720×1280, 1080×1350, 1080×1440, 720×960.')],
    ],
    duration: [ui('At least 5 seconds; maximum 6 GB.')],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 50, 59.94, or 60 fps.')],
    videoAudio: ['—'],
    videoColor: [
      ui(
        'Progressive scan; square pixels (1:1). Rec. 709 or Rec. 2020 recommended; neutral color correction preferred.',
      ),
    ],
  },
  {
    agency: 'Pond5',
    ai: [ui('Not accepted.')],
    image: [ui('JPG, TIFF or PNG; 2–170 MP, at least 1200 × 1200; sRGB or Adobe RGB, no CMYK.')],
    encoding: [ui('MOV or MP4; camera-native codecs preferred. No Motion JPEG, AVI or non-native MP4.')],
    resolution: [ui('Frame sizes from SD to 8K.')],
    duration: [
      ui(
        '5–60 seconds. HD or lower: up to 3 GB; 4K / 5K / 6K: up to 5 GB; 8K: up to 6 GB; R3D ZIP with MOV: up to 6 GB; vertical footage: up to 3 GB.',
      ),
    ],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 47.95, 47.96, 48, 50, 59.94, or 60 fps.')],
  },
  {
    agency: 'Shutterstock',
    ai: [ui('Not accepted.')],
    image: [
      [ui('Formats:'), ui('JPEG or TIFF; at least 4 MP.')],
      [ui('Maximum:'), ui('JPEG 50 MB; TIFF 4 GB over FTPS.')],
    ],
    vector: [ui('EPS compatible with Illustrator 8 or 10; 4–25 MP; maximum 100 MB.')],
    encoding: [
      [ui('Container:'), ui('MOV or MP4.')],
      [ui('Codec:'), ui('H.264, H.265, Apple ProRes, Photo JPEG, MPEG-4, PNG or Animation.')],
    ],
    resolution: [
      [
        ui('Landscape:'),
        ui(
          '4800×2700, 4096×2304, 4096×2160, 4000×2160, 3996×2160, 3840×2160, 2704×1520, 2702×1520, 2432×1366, 2400×1350, 2048×1080, 1920×1088, 1920×1080, 1888×1062, 1280×720, 720×576, 720×486, 720×480, 703×576, 640×480.',
        ),
      ],
      [ui('Portrait:'), ui('2304×4096, 2160×4096, 2160×3840, 1080×1920.')],
    ],
    duration: [ui('5–60 seconds; maximum 10 GB.')],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.')],
    videoAudio: ['—'],
    videoColor: ['—'],
  },
  {
    agency: 'Storyblocks',
    encoding: [
      [
        ui('Container:'),
        ui(
          'HD must be MOV. 4K can be MOV, MP4, or R3D (a zip with its RMD sidecar). 8K must be MP4 (H.264 or HEVC). Visibly interlaced footage is not accepted.',
        ),
      ],
      [ui('Codec:'), ui('H.264 at 50,000 kbps or more.')],
    ],
    resolution: [
      ['HD:', ui('1920×1080, 1280×720, 1080×1920, 720×1280.')],
      ['4K:', ui('4096×2304, 4096×2160, 3840×2160, 2304×4096, 2160×4096, 2160×3840.')],
      ['8K:', ui('7680×4320.')],
    ],
    duration: [
      ui('Footage up to 3 minutes, animations up to 5.'),
      ['HD:', ui('maximum 4 GB.')],
      ['4K:', ui('maximum 6 GB.')],
    ],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.')],
    videoAudio: ['—'],
    videoColor: [[ui('Metadata:'), ui('title of 16–140 characters; 6–100 keywords.')]],
  },
  {
    agency: 'VideoHive / Envato stock footage',
    ai: [ui('Not accepted.')],
    encoding: [ui('MOV or MP4 with Photo JPEG, H.264 or ProRes.')],
    resolution: [ui('1920×1080, or at least 2K, 4K or 8K.')],
    duration: [ui('At least 5 seconds of usable footage; the final ZIP up to 3 GB.')],
    frameRate: [ui('The footage’s actual frame rate.')],
  },
];
