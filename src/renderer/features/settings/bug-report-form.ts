/*
 * Builds the form for a bug report and handles its sending, with a preview of the upload logs that
 * can go along. `refreshLogs` reads the failed attempts and passes them to `showLogs`, which alone
 * decides whether the logs can be ticked and are previewed. `sendReport` sends a snapshot of the
 * draft and clears the form only when the answer is ok. `showReadiness` has to run after each
 * change of the message or of `isSending`, as it sets the state of the button that `sendReport`
 * checks.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createStatusLine } from './status-line.ts';

interface BugReportForm {
  nodes: HTMLElement[];
  /** Shows anew what the report could bring along. */
  refreshLogs(): Promise<void>;
}

const LONGEST_MESSAGE = 10_000;

export function createBugReportForm({ api }: Pick<WorkspaceContext, 'api'>): BugReportForm {
  // Shown when a failure brings no text of its own.
  const failure = ui('The bug report could not be sent. Please try again later.');
  const message = element('textarea', {
    id: 'bug-report-message',
    rows: 7,
    maxLength: LONGEST_MESSAGE,
    placeholder: ui('What happened? What were you doing just before it happened?'),
  });
  const includeLogs = element('input', { type: 'checkbox', id: 'bug-report-include-logs' });
  const logStatus = element(
    'p',
    { className: 'log-status', role: 'status' },
    ui('Checking this session for failed uploads…'),
  );
  const logs = element('pre', { translate: 'no' });
  const preview = element(
    'details',
    { className: 'log-preview', hidden: true },
    element('summary', {}, ui('Preview included logs')),
    logs,
  );
  const send = element(
    'button',
    { type: 'button', className: 'button primary', id: 'bug-report-send', disabled: true },
    ui('Send report'),
  );
  const status = createStatusLine();
  /** One for each draft: the server records a report once, however often it has to be sent. */
  let reportId = '';
  let isSending = false;
  // Number of the newest refresh; the answers of older ones are dropped.
  let latestRefresh = 0;

  // Without attempts the box is unticked as well as disabled, so a report cannot ask for logs that
  // do not exist. The preview follows the tick, and its text is emptied when the box is not
  // ticked.
  function showLogs(text: string, attempts: readonly unknown[]): void {
    setText(logStatus, text);
    includeLogs.disabled = attempts.length === 0;
    if (includeLogs.disabled) includeLogs.checked = false;
    preview.hidden = !includeLogs.checked;
    setText(logs, includeLogs.checked ? JSON.stringify(attempts, null, 2) : '');
  }

  async function refreshLogs(): Promise<void> {
    // Refreshes can overlap, since ticks, upload events and sent reports all start one. If the
    // second starts while the first still waits, `latestRefresh` is 2 and the first shows neither
    // its answer nor its error.
    latestRefresh += 1;
    const refresh = latestRefresh;
    try {
      const answer: unknown = await api.getRecentFailedUploadDiagnostics();
      // An answer that is not a list counts as no attempts.
      const attempts = Array.isArray(answer) ? answer : [];
      if (refresh === latestRefresh) showLogs(attemptCount(attempts.length), attempts);
    } catch (error) {
      if (refresh !== latestRefresh) return;
      showLogs(ui`Could not read this session’s upload diagnostics: ${errorText(error)}`, []);
    }
  }

  const showReadiness = () => {
    send.disabled = isSending || message.value.trim() === '';
  };

  async function sendReport(): Promise<void> {
    if (send.disabled) return;
    // A failed report keeps its id for the next try; only success clears it. Without its four
    // hyphens the UUID has 32 characters.
    reportId ||= crypto.randomUUID().replaceAll('-', '');
    // Has to be set before `showReadiness`, which then disables the button and so keeps a second
    // click from sending the report twice.
    isSending = true;
    showReadiness();
    status.say(ui('Sending…'));
    try {
      // Taken before the wait, so typing during the sending does not change what is sent. Of the
      // logs only the tick goes along, not the previewed text.
      const draft = { reportId, message: message.value, includeLogs: includeLogs.checked };
      const answer = await api.sendBugReport(draft);
      // A refusal takes the same path as a failed call. Without an `error` in the answer the
      // message is empty and `failure` is shown.
      if (!answer?.ok) throw new Error(answer?.error);
      reportId = '';
      // Unticking from code fires no `change` event, so the `refreshLogs` call below is what hides
      // the preview.
      includeLogs.checked = false;
      // What was typed meanwhile is the next report.
      if (message.value === draft.message) message.value = '';
      status.say(ui('Report sent. Thank you.'), 'success');
      void refreshLogs();
    } catch (error) {
      status.say(errorText(error) || failure, 'error');
    }
    // Reached after success and failure alike, since the `catch` block does not throw again. After
    // a failure the text is still there and the button is ready for another try.
    isSending = false;
    showReadiness();
  }

  message.addEventListener('input', () => {
    status.say('');
    showReadiness();
  });
  // Reads the attempts anew instead of only toggling the preview, so the logs shown are those of
  // the moment of ticking.
  includeLogs.addEventListener('change', () => void refreshLogs());
  send.addEventListener('click', () => void sendReport());
  // While the form is not visible, upload events cause no reading; the returned `refreshLogs` can
  // catch up when it is shown.
  api.onUploadsUpdated(() => void (message.checkVisibility() && refreshLogs()));

  return {
    refreshLogs,
    nodes: [
      element(
        'p',
        { className: 'settings-intro' },
        ui('Describe what happened and what you expected. Your report is sent to Ferlane and linked to your account.'),
      ),
      element('label', { className: 'field' }, ui('Message'), message),
      element(
        'label',
        { className: 'check' },
        includeLogs,
        ui('Include anonymized logs from the latest three failed upload attempts'),
      ),
      logStatus,
      preview,
      element('div', { className: 'setting-actions' }, send, status.node),
    ],
  };
}

function attemptCount(count: number): string {
  if (count === 0) return ui('No failed upload attempts have been recorded.');
  if (count === 1) return ui('1 failed upload attempt is saved on this computer.');
  return ui`${count} failed upload attempts are saved on this computer.`;
}
