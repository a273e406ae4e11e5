import { element, setText } from '../../../runtime/elements.ts';

/** What a card's status line says of the login: it gives the line its look. */
export type CardState = '' | 'checking' | 'verified' | 'saved' | 'error';

export interface StatusLine {
  element: HTMLElement;
  show(text: string, state?: CardState): void;
  state(): CardState;
}

interface CardHead {
  id?: string;
  /** The agency that the card connects. */
  agency?: string;
  /** Names the card while it is opened and closed. */
  key?: string;
  title: string | HTMLElement;
  status: StatusLine;
}

export type MakeCard = (head: CardHead, ...content: Node[]) => HTMLElement;

/** Cards that open below their headings. Each stays as it was left, also when it is made anew. */
export function createConnectionCards(): MakeCard {
  const opened = new Set<string>();
  let count = 0;
  return ({ id = '', agency = '', key = id, title, status }, ...content) => {
    count += 1;
    const bodyId = `connection-body-${count}`;
    const body = element('div', { className: 'connection-body', id: bodyId }, ...content);
    const toggle = element(
      'button',
      { type: 'button', className: 'card-toggle', 'aria-controls': bodyId, onclick: () => show(body.hidden !== false) },
      title,
    );
    const show = (isOpen: boolean) => {
      body.hidden = !isOpen;
      toggle.setAttribute('aria-expanded', String(isOpen));
      if (isOpen) opened.add(key);
      else opened.delete(key);
    };
    show(opened.has(key));
    const failure = element('span', { className: 'connection-failure', hidden: true });
    const head = element(
      'header',
      { className: 'connection-head' },
      element('h3', {}, toggle),
      status.element,
      failure,
    );
    return element('article', { className: 'connection-card', id, dataset: { agency } }, head, body);
  };
}

/** Stands below a saved login that did not open its agency the last time; empty when it did. */
export function showLastFailure(card: HTMLElement, text: string): void {
  const failure = card.querySelector<HTMLElement>('.connection-failure');
  if (!failure) return;
  setText(failure, text);
  failure.hidden = !text;
}

export function createStatusLine(text: string): StatusLine {
  let current: CardState = '';
  const line = element('span', { className: 'connection-status', role: 'status' }, text);
  return {
    element: line,
    state: () => current,
    show(message, state = '') {
      current = state;
      line.textContent = message;
      line.dataset.state = state;
      line.classList.toggle('error', state === 'error');
      line.title = '';
    },
  };
}
