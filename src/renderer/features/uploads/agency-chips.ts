import type { ConnectionCheck } from '../../../shared/records/agency.ts';
import type { ListedUploadJob } from '../../../shared/records/upload.ts';
import { isAgencyClosed } from '../../../shared/rules/upload-retries.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { reasonOf } from './entry-texts.ts';
import { GETTY } from './queue-entry.ts';

type Look = 'good' | 'pending' | 'warning' | 'error';

/**
 * Shows for each agency with waiting or running uploads whether it can be reached. It is asked once, and again when the
 * user presses its state or its uploads tell that things have changed; `whenKnown` follows each answer.
 */
export function createAgencyChips(
  { api, extensions }: Pick<WorkspaceContext, 'api' | 'extensions'>,
  whenKnown: () => void,
) {
  const list = element('ul', { className: 'upload-connections', 'aria-live': 'polite' });
  let agencies: string[] = [];
  const states = new Map<string, ConnectionCheck>();
  const checks = new Set<string>();
  /** When an upload has last failed to reach the agency. */
  const lastFailures = new Map<string, string>();
  let wasOffline = false;
  let drawn = '';

  function draw(): void {
    const content = JSON.stringify(agencies.map((agency) => [agency, states.get(agency)]));
    if (content === drawn) return;
    drawn = content;
    const nothing = element('li', {}, ui('No agencies are currently uploading.'));
    list.replaceChildren(...(agencies.length > 0 ? agencies.map(chip) : [nothing]));
  }

  function chip(agency: string): HTMLElement {
    const [look, ...content] = connection(agency, states.get(agency));
    const name = element('b', { translate: 'no' }, agency);
    return element('li', { className: `upload-connection ${look}` }, name, ' ', ...content);
  }

  function connection(agency: string, check: ConnectionCheck | undefined): [Look, HTMLElement] {
    const text = (label: string) => element('span', {}, label);
    const action = (label: string, onclick: () => void) =>
      element('button', { type: 'button', className: 'text-button', title: check?.message ?? '', onclick }, label);
    const signIn = (label: string) => action(label, () => openCard(agency));
    switch (check?.state) {
      case 'connected':
        return ['good', text(ui('Connected'))];
      case 'deferred':
        return ['pending', text(ui('Sign-in checked when upload starts'))];
      case 'credentials-required':
        return ['warning', signIn(agency === 'Adobe Stock' ? ui('Sign-in required') : ui('Credentials required'))];
      case 'renew-credentials':
        return ['error', signIn(ui('Renew credentials'))];
      case 'check-failed':
        return ['warning', action(ui('Connection unavailable · retry'), () => checkAgain(agency))];
      case 'unsupported':
        return ['pending', text(ui('Connection check unavailable'))];
      default:
        return ['pending', text(ui('Signing in…'))];
    }
  }

  function openCard(agency: string): void {
    states.delete(agency);
    void extensions.openAgencyConnection?.(agency);
  }

  function checkAgain(agency: string): void {
    states.delete(agency);
    sync(agencies);
    api.tryAgencyAtOnce(agency).catch((error) => console.warn(`Unable to try ${agency} again:`, error));
  }

  /** What the agencies have said holds no longer once the network, or a server of theirs, has gone or come back. */
  function forgetOutdated(jobs: readonly ListedUploadJob[]): void {
    const isOffline = jobs.some(({ failureCode }) => failureCode === 'network');
    if (isOffline !== wasOffline) states.clear();
    wasOffline = isOffline;
    for (const { agency, failureCode, finishedAt } of jobs) {
      const isNews = isAgencyClosed(failureCode) && (finishedAt ?? '') > (lastFailures.get(agency) ?? '');
      if (!isNews) continue;
      lastFailures.set(agency, finishedAt ?? '');
      // Its uploads tell themselves how they have signed in.
      if (agency !== GETTY) states.delete(agency);
    }
  }

  function sync(names: readonly string[]): void {
    agencies = [...new Set(names)];
    for (const agency of states.keys()) if (!agencies.includes(agency)) states.delete(agency);
    for (const agency of agencies) {
      if (states.has(agency) || checks.has(agency)) continue;
      // Its sign-in is tested when its upload starts.
      if (agency === GETTY) states.set(agency, { state: 'deferred' });
      else void check(agency);
    }
    draw();
  }

  async function check(agency: string): Promise<void> {
    states.set(agency, { state: 'checking' });
    checks.add(agency);
    let result: ConnectionCheck;
    try {
      const answer: ConnectionCheck | null = await api.checkSavedAgencyConnection(agency);
      result = answer ?? { state: 'check-failed', message: ui('No connection status returned.') };
    } catch (error) {
      result = { state: 'check-failed', message: reasonOf(error, ui('Could not check the connection.')) };
    }
    checks.delete(agency);
    if (agencies.includes(agency)) states.set(agency, result);
    draw();
    whenKnown();
  }

  return {
    list,
    sync(jobs: readonly ListedUploadJob[]): void {
      forgetOutdated(jobs);
      sync(jobs.filter(({ stage }) => stage === 'uploading' || stage === 'waiting').map(({ agency }) => agency));
    },
    stateOf: (agency: string) => states.get(agency),
    /** The news of an upload that signs in; nothing forgets what is known. */
    note(agency: string, result: ConnectionCheck | null): void {
      if (result) states.set(agency, result);
      else states.delete(agency);
      draw();
    },
  };
}
