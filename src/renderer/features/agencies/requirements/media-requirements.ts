import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { agencyReference, type ReferenceLine, referenceTopics } from './agency-reference.ts';

/** A page to look up what each agency asks for. The settings show its content. */
export function initialize({ bindings }: WorkspaceContext): void {
  const page = element(
    'section',
    { className: 'app-page', id: 'media-requirements-page', 'aria-label': ui('Media requirements'), hidden: true },
    element(
      'header',
      { className: 'page-head' },
      element('span', { className: 'section-caption' }, ui('AGENCY REFERENCE')),
      element('h1', {}, ui('Media requirements')),
    ),
    element('p', {}, ui('A quick reference for agency submission requirements.')),
    element('div', { className: 'media-requirements' }, ...agencyReference.map(agencySection)),
  );
  bindings.workspace.append(page);
  bindings.appPages['media-requirements'] = page;
}

function agencySection(reference: (typeof agencyReference)[number]): HTMLElement {
  const headings = [ui('Type'), ui('Requirement'), ui('Details')].map((text) => element('th', { scope: 'col' }, text));
  const rows = referenceTopics.map(([topic, type, requirement]) =>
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
    element('h3', { translate: 'no' }, reference.agency),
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
