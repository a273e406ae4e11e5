import { chmodSync, readdirSync, readFileSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaFolder, tagsOf } from './media.fixture.ts';
import { updateSvgXml, writeSvgMetadata } from './svg-metadata.ts';

const folder = createMediaFolder();
const metadata = {
  title: 'Sea & <sun>',
  description: '夕日',
  keywords: ['море', 'море', 'a\u0007b', '“x”'],
  creator: 'Mara',
};
const element = /<metadata id="ferlane-metadata">.*?<\/metadata>/g;
const MARK = '▼';
/** The document with our element shown as one mark. */
const outline = (text: string) => updateSvgXml(text, metadata).replace(element, MARK);

test.each([
  ['no element yet', '<svg width="1">\n<g/></svg>', '<svg width="1">▼\n<g/></svg>'],
  ['a root without attributes', '<svg><g/></svg>', '<svg>▼<g/></svg>'],
  ['an earlier element', '<svg>\n<metadata  id="ferlane-metadata"><a/></metadata ><g/></svg>', '<svg>▼\n<g/></svg>'],
  ['the former name', "<svg><METADATA id='pellwick-metadata'>x</METADATA><g/></svg>", '<svg>▼<g/></svg>'],
  [
    'a self-closing element',
    '<svg><metadata id="ferlane-metadata"/><metadata>x</metadata></svg>',
    '<svg>▼<metadata>x</metadata></svg>',
  ],
  [
    'elements of others',
    '<svg><metadata id="b">1</metadata><x:metadata id="ferlane-metadata"/></svg>',
    '<svg>▼<metadata id="b">1</metadata><x:metadata id="ferlane-metadata"/></svg>',
  ],
  ['a self-closing root', '<s:SVG a="1" / >\n', '<s:SVG a="1">▼</s:SVG>\n'],
  ['a quoted ">"', `<svg a="x>y" b='>'><g/></svg>`, `<svg a="x>y" b='>'>▼<g/></svg>`],
  [
    'entities and comments before the root',
    `<?xml version="1.0"?><!-- <svg> --><!DOCTYPE svg [<!ENTITY n "a>b]"> <!-- it's <svg --> ]><svg xmlns="&n;"><style><![CDATA[a>b]]></style></svg>`,
    `<?xml version="1.0"?><!-- <svg> --><!DOCTYPE svg [<!ENTITY n "a>b]"> <!-- it's <svg --> ]><svg xmlns="&n;">▼<style><![CDATA[a>b]]></style></svg>`,
  ],
])('a document with %s gets one element, and nothing else changes', (_, text, expected) => {
  expect(outline(text)).toBe(expected);
  expect(outline(updateSvgXml(text, { title: 'earlier' }))).toBe(expected);
});

test.each(['<svgs/>', 'text', '<!-- <svg>', '<!DOCTYPE svg [ <svg>', '<svg a="'])('%s has no root', (text) => {
  expect(() => updateSvgXml(text, metadata)).toThrow('Could not find the root <svg> element to attach metadata.');
});

const text = '<?xml version="1.0" encoding="utf8"?>\n<svg xmlns="http://www.w3.org/2000/svg"><title>ü</title></svg>\n';
const utf16 = (document: string) => Buffer.from(document.replace('utf8', 'UTF-16'), 'utf16le');

test.each([
  ['UTF-8', Buffer.from(text)],
  ['UTF-8 with a mark', Buffer.from(`\ufeff${text}`)],
  ['UTF-16 little-endian', utf16(text)],
  ['UTF-16 little-endian with a mark', utf16(`\ufeff${text}`)],
  ['UTF-16 big-endian', utf16(text).swap16()],
  ['UTF-16 big-endian with a mark', utf16(`\ufeff${text}`).swap16()],
])('a file in %s keeps its encoding, its times and its link', async (name, bytes) => {
  const file = join(folder, `${name}.svg`);
  const link = join(folder, `${name} link.svg`);
  writeFileSync(file, bytes);
  chmodSync(file, 0o662);
  utimesSync(file, 1_600_000_000.125, 1_600_000_000.125);
  symlinkSync(file, link);
  await writeSvgMetadata(link, metadata);
  await writeSvgMetadata(link, metadata);

  const written = readFileSync(file);
  const inserted = written.length - bytes.length;
  const start = written.findIndex((byte, index) => byte !== bytes[index]);
  expect(Buffer.concat([written.subarray(0, start), written.subarray(start + inserted)])).toEqual(bytes);
  expect(statSync(file)).toMatchObject({ mtimeMs: 1_600_000_000_125, mode: 0o100662 });
  if (name.startsWith('UTF-8')) {
    expect(tagsOf(file)).toMatchObject({
      'XMP-dc:Title': 'Sea & <sun>',
      'XMP-dc:Description': '夕日',
      'XMP-dc:Subject': ['море', 'ab', '“x”'],
      'XMP-dc:Creator': 'Mara',
    });
  }
});

test.each([
  ['<?xml version="1.0" encoding="ISO-8859-1"?><svg/>', 'this file declares ISO-8859-1.'],
  ['<svg><title>\xfc</title></svg>', 'This SVG file is not valid UTF-8.'],
])('%s is refused and stays as it is', async (document, message) => {
  const file = join(folder, 'refused.svg');
  writeFileSync(file, document, 'latin1');
  await expect(writeSvgMetadata(file, metadata)).rejects.toThrow(message);
  expect(readFileSync(file, 'latin1')).toBe(document);
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});
