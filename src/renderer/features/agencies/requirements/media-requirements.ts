import type { Agency, ReferenceLine, ReferenceTopic } from '../../../../shared/agencies/agency.ts';
import { agencies } from '../../../../shared/agencies/index.ts';
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

const TOPICS: readonly (readonly [topic: ReferenceTopic, type: string, requirement: string])[] = [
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

/** What each agency asks for, to look it up. */
export function createMediaRequirements(): HTMLElement[] {
  const sections = agencies.toSorted((a, b) => a.name.localeCompare(b.name)).map(agencySection);
  return [
    element('p', {}, ui('A quick reference for agency submission requirements.')),
    element('div', { className: 'media-requirements' }, ...sections),
  ];
}

function agencySection({ name, reference }: Agency): HTMLElement {
  const headings = [ui('Type'), ui('Requirement'), ui('Details')].map((text) => element('th', { scope: 'col' }, text));
  const rows = TOPICS.map(([topic, type, requirement]) =>
    element(
      'tr',
      // Told by a class: a rule that looks for empty cells would be tried at each change of the whole page.
      { className: reference[topic] ? '' : 'unanswered' },
      element('td', {}, type),
      element('th', { scope: 'row' }, requirement),
      element('td', {}, ...(reference[topic] ?? []).flatMap(lineNodes)),
    ),
  );
  return element(
    'section',
    { className: 'media-requirement' },
    element('h3', { translate: 'no' }, reference.title ?? name),
    element(
      'table',
      { className: 'requirement-table' },
      element('thead', {}, element('tr', {}, ...headings)),
      element('tbody', {}, ...rows),
    ),
  );
}

function lineNodes(line: ReferenceLine, place: number): (Node | string)[] {
  const nodes = typeof line === 'string' ? [line] : [element('b', {}, line[0]), ` ${line[1]}`];
  return place > 0 ? [element('br'), ...nodes] : nodes;
}
