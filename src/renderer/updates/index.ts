/*
 * Draws the update page from an update state and turns button clicks into requests on
 * `window.ferlaneUpdate`. A state can be pushed through `onChange`, fetched by `refresh` or
 * returned by a request; each one ends in `render`, which sets the texts, buttons and progress
 * anew. Download and install go through `run`, which locks both buttons meanwhile, while later and
 * quit are sent without using their answers.
 */
import type { UpdateApi } from '../../shared/bridge/update.ts';
import type { UpdateState, UpdateStatus } from '../../shared/records/update.ts';
import { ui } from '../../shared/ui.ts';
import { byId, createPageTexts } from '../runtime/page-texts.ts';

declare global {
  interface Window {
    ferlaneUpdate: UpdateApi;
  }
}

const installMessages: Record<string, string> = {
  'update-opened-dmg': ui(
    'The disk image has been opened. Drag Ferlane onto the Applications folder, replace the old version, then open Ferlane again.',
  ),
  'update-started-installer': ui('The installer is starting. Ferlane will close.'),
  'update-show-file': ui('The update has been downloaded. Open it from the folder that was shown.'),
};

/**
 * A code without an entry here, such as ENOSPC, gets the general download message from
 * `messageOf`.
 */
const errors: Record<string, string> = {
  'bad-download': ui('The downloaded file could not be verified. Please try again.'),
  'insecure-url': ui('The update address is not secure, so it was not used.'),
  'install-failed': ui('The update could not be started. Try again or quit and install it manually.'),
  'unsupported-platform': ui('Updates cannot be installed automatically on this system.'),
};

const update = window.ferlaneUpdate;
const texts = createPageTexts();
const title = document.querySelector('title') ?? document.head.appendChild(document.createElement('title'));
const heading = byId('heading', HTMLElement);
const introduction = byId('introduction', HTMLElement);
const current = byId('current', HTMLElement);
const latest = byId('latest', HTMLElement);
const notes = byId('notes', HTMLElement);
const progress = byId('progress', HTMLProgressElement);
const message = byId('message', HTMLElement);
const download = byId('download', HTMLButtonElement);
const install = byId('install', HTMLButtonElement);
const later = byId('later', HTMLButtonElement);

// The function itself is handed over, so `run` can lock the buttons before calling it. It is
// called without its object and so must not depend on `this`.
download.addEventListener('click', () => run(update.download));
install.addEventListener('click', () => run(update.install));
later.addEventListener('click', () => ignore(update.later()));
byId('quit', HTMLButtonElement).addEventListener('click', () => ignore(update.quit()));

/**
 * Subscribing comes before the first `refresh`, so a change that arrives during that request is
 * still drawn.
 */
const unsubscribe = update.onChange(render);
window.addEventListener('pagehide', unsubscribe);
void refresh();

function render(status: UpdateStatus): void {
  const { phase, required, error, received, total } = status;
  texts.setLanguage(status.language);
  const name = required ? ui('Update required') : ui('Update available');
  texts.show(title, name);
  texts.show(heading, name);
  texts.show(
    introduction,
    required ? ui('A new version of Ferlane is required to continue.') : ui('A new version of Ferlane is available.'),
  );
  current.textContent = status.current;
  latest.textContent = status.latest;
  notes.textContent = status.notes;
  notes.hidden = !status.notes;
  progress.hidden = phase !== 'downloading';
  // A total of 0 gives 0 instead of a division by zero. With 67 of 200 received, 33.5 is rounded
  // to 34.
  progress.value = total ? Math.round((received * 100) / total) : 0;

  // After a failed install the install button comes back in place of the download button, so the
  // retry does not download again.
  const canRetryInstall = error === 'install-failed';
  download.hidden = !['available', 'error'].includes(phase) || canRetryInstall;
  texts.show(download, phase === 'error' ? ui('Try again') : ui('Download update'));
  install.hidden = !(phase === 'ready' || canRetryInstall);
  // A required update cannot be put off, nor can one that is downloading, installing or installed.
  later.hidden = required || ['downloading', 'installing', 'installed'].includes(phase);
  texts.show(message, messageOf(status));
  message.classList.toggle('failed', phase === 'error');
}

function messageOf({ phase, error, installMessage }: UpdateState): string {
  if (phase === 'downloading') return ui('Downloading…');
  if (phase === 'ready') return ui('The update was downloaded and verified.');
  if (phase === 'installing') return ui('Starting the update…');
  if (phase === 'installed') return installMessages[installMessage] ?? '';
  if (phase === 'error')
    return errors[error] ?? ui('The download failed. Check your internet connection and try again.');
  return '';
}

/** One request at a time; the state afterwards shows, whatever came of it. */
async function run(request: () => Promise<UpdateStatus>): Promise<void> {
  setBusy(true);
  try {
    render(await request());
  } catch {
    // The fresh state below tells what happened.
  }
  // Reached after a failure too, because the catch above swallows it; otherwise both buttons would
  // stay disabled.
  setBusy(false);
  await refresh();
}

function setBusy(isBusy: boolean): void {
  download.disabled = isBusy;
  install.disabled = isBusy;
}

async function refresh(): Promise<void> {
  try {
    render(await update.state());
  } catch {
    // The next notice brings the state.
  }
}

/** What follows shows by itself. */
function ignore(answer: Promise<unknown>): void {
  // Without this handler a failed request would surface as an unhandled rejection.
  answer.catch(() => {});
}
