/*
 * Returns fixed cards on the program, its components, its data source, its maker and its privacy
 * terms, ready to be placed on a page. Nothing is loaded or kept, and each call builds new
 * elements. The constants at the end of the module are used inside the function, so it can be
 * called only once the module has finished loading; an earlier call would throw.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

/** Who and what stands behind the program, and what it sends to whom. */
export function createCredits(): HTMLElement[] {
  // Names that read the same in each language carry `translate: 'no'`. The sentence on geographic
  // data is cut into pieces around its two links: the spaces before the links are separate
  // strings, while the pieces after them begin with their own punctuation and need none.
  return [
    card(
      element('h2', { translate: 'no' }, 'Ferlane'),
      text(ui('Designed for organizing media, editing metadata, and preparing assets for agency delivery.')),
    ),
    card(
      element('h2', {}, ui('Built with')),
      element('p', { translate: 'no' }, 'TypeScript, Node.js, SQLite, ExifTool, FFmpeg, libvips'),
    ),
    card(
      element('h2', {}, ui('Geographic data')),
      element(
        'p',
        {},
        ui('Place-name data from'),
        ' ',
        element('a', { href: 'https://www.geonames.org/', translate: 'no' }, 'GeoNames'),
        ui(', licensed under'),
        ' ',
        element('a', { href: 'https://creativecommons.org/licenses/by/4.0/' }, ui('Creative Commons Attribution 4.0')),
        ui('. This app uses a selected subset for nearby-city lookup.'),
      ),
    ),
    card(element('h2', {}, ui('Created by')), element('p', { translate: 'no' }, 'Ferlane')),
    card(
      element('h2', {}, ui('Privacy Policy')),
      text(
        ui('Your media files stay in their folders. Ferlane sends nothing to its server except what is listed here.'),
      ),
      element(
        'dl',
        { className: 'setting-terms' },
        ...privacyTerms.map(([subject, explanation]) =>
          element('div', {}, element('dt', {}, subject), element('dd', {}, explanation)),
        ),
      ),
    ),
  ];
}

/**
 * Each pair becomes a `dt` and a `dd`, in this order. These are promises to the user in plain
 * words, tied to no code: whoever changes what is sent, or an interval such as the ten minutes,
 * has to change the text here too. The `ui` calls run once, when the module loads, unlike those
 * inside `createCredits`, which run with each call.
 */
const privacyTerms: readonly (readonly [subject: string, explanation: string])[] = [
  [
    ui('On this computer'),
    ui(
      'Your library stays here, with titles, keywords, statuses and settings. So do the passwords of your agencies, encrypted with the system’s keychain.',
    ),
  ],
  [
    ui('Account'),
    ui(
      'Your e-mail address and password go to the server when you log in. A session key then shows it that your credits are yours. Every ten minutes Ferlane tells it that you are still there.',
    ),
  ],
  [
    ui('Updates and dictionaries'),
    ui('Ferlane asks the server for new versions and keyword dictionaries. Nothing of your library is sent.'),
  ],
  [
    ui('Uploads'),
    ui(
      'Files and their texts go straight to the agencies that you choose, never through the server. It only learns how each upload ended: after how many attempts, with what kind of failure, and under a random number that stands for this installation.',
    ),
  ],
  [
    ui('AI metadata'),
    ui(
      'When you generate metadata for a file, a reduced picture of it (for a video, a few stills) goes to the server, with the file’s name and dates, camera and location, what you have chosen for it, and your AI settings. Getty keywords are chosen for your texts, which then go along. The server also learns how long each step took.',
    ),
  ],
  [
    ui('Bug reports'),
    ui(
      'Your message, Ferlane’s version, your system and the interface language; when you tick it, also anonymized logs of failed uploads.',
    ),
  ],
];

/**
 * The children are placed directly in the section, so a card can hold a heading with a paragraph
 * or with a whole list.
 */
const card = (...children: HTMLElement[]): HTMLElement =>
  element('section', { className: 'setting-card wide' }, ...children);

const text = (words: string): HTMLElement => element('p', {}, words);
