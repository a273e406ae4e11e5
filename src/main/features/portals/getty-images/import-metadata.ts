/*
 * Writes the metadata to a temporary CSV, opens the portal's import dialog, gives its file picker
 * that CSV, and takes the portal's network answer as the result rather than the look of the page.
 * The order matters: the dialog is open before the watching starts, and the watching runs before
 * the file is given, so that the answer cannot slip past.
 */
import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { isRecord } from '../../../../shared/values.ts';
import type { Ending } from '../ending.ts';
import { chooseFiles } from '../page-input.ts';
import { PortalError } from '../types.ts';
import { type MetadataItem, metadataCsv } from './metadata-csv.ts';
import { clickSelector, findControl, waitFor } from './page-operations.ts';
import { exists, marked } from './page-scripts.ts';

const uploadButton = `[role="dialog"] ${marked('upload-csv-button')}`;

/** Gives the batch on the page the metadata of its new files, and waits until the portal has taken them. */
export async function applyMetadataCsv(page: PortalPage, items: MetadataItem[], ending: Ending): Promise<void> {
  // Built before anything touches the disk or the page, so metadata that cannot be exported fail
  // without leaving a file or an open dialog behind.
  const csv = metadataCsv(items);
  const file = join(tmpdir(), `ferlane-getty-${randomUUID()}.csv`);
  try {
    // With `wx` a path that already exists is refused, and the mode lets only the owner read and
    // write the file.
    await writeFile(file, csv, { mode: 0o600, flag: 'wx' });
    await openDialog(page, ending);
    await importFile(page, file, ending);
  } finally {
    // Comes after the import has been answered or has failed, as the page may read the file up to
    // then. A removal that fails must not replace the result.
    await rm(file, { force: true }).catch(() => {});
  }
}

async function openDialog(page: PortalPage, ending: Ending): Promise<void> {
  const templates = marked('metadata-panel-templates-button');
  const apply = marked('apply-from-csv-button');
  await waitFor(page, exists(templates), {
    timeoutMs: 20_000,
    message: ui('Getty Images did not load metadata template actions.'),
    ending,
  });
  await clickSelector(page, templates, ui('Getty Images did not show metadata template actions.'));
  await waitFor(page, exists(apply), { message: ui('Getty Images did not show Apply from CSV.'), ending });
  await clickSelector(page, apply, ui('Getty Images did not open Apply from CSV.'));
  await waitFor(page, exists(uploadButton), {
    message: ui('Getty Images did not open the CSV import dialog.'),
    ending,
  });
}

async function importFile(page: PortalPage, file: string, ending: Ending): Promise<void> {
  const notOpened = ui('Getty Images did not open the CSV picker.');
  const { begin, answered } = await watchImport(page, ending);
  try {
    await chooseFiles(page, ending, {
      files: [file],
      limitMs: 20_000,
      find: () => findControl(page, uploadButton, notOpened),
      onGiven: begin,
      texts: { notOpened, noInput: ui('Getty Images opened a file picker without a file input.') },
    });
  } catch (error) {
    await answered.catch(() => {});
    throw error;
  }
  await answered;
}

/**
 * Takes the address with or without a query but no longer path: `/csv_templates?x=1` fits,
 * `/csv_templates/7` does not.
 */
const importAddress = /\/api\/submission\/v1\/csv_templates(?:\?|$)/i;

/** For the import itself to leave, after an answer that may belong to the opening dialog. */
const IMPORT_FOLLOWS_MS = 3000;

/** The portal's own answer to the import. The dialog asks the same address as it opens, sometimes late. */
async function watchImport(page: PortalPage, ending: Ending, limitMs = 120_000) {
  // The browser reports no network events for the page until this is on.
  await ending.step(() => page.send('Network.enable'));
  /** And whether each only asks. */
  const requests = new Map<unknown, boolean>();
  // Until `begin` is called requests go unrecorded, so the late answer to an earlier question
  // finds no entry and is passed over.
  let hasBegun = false;
  let following: NodeJS.Timeout | undefined;
  // Replaced inside the promise's executor, which runs at once, so the real one is in place when
  // `finally` takes it below.
  let stop = () => {};
  const outcome = new Promise<void>((resolve, reject) => {
    const tooLate = () => reject(new PortalError(ui('Getty Images did not confirm the metadata CSV import.')));
    const timer = setTimeout(tooLate, limitMs);
    const listeners = [
      page.on('Network.requestWillBeSent', ({ requestId, request }) => {
        if (!hasBegun || !isRecord(request) || !importAddress.test(String(request.url))) return;
        const isQuestion = request.method === 'GET';
        requests.set(requestId, isQuestion);
        // The import itself has left, so the answer to a mere question no longer decides.
        if (!isQuestion) clearTimeout(following);
      }),
      page.on('Network.responseReceived', ({ requestId, response }) => {
        const isQuestion = requests.get(requestId);
        if (isQuestion === undefined || !isRecord(response)) return;
        const status = Number(response.status);
        const decide = () => {
          if (status >= 200 && status <= 299) resolve();
          else reject(new PortalError(ui`Getty Images rejected the metadata CSV (HTTP ${status}).`));
        };
        // Anything but a GET is the import, and its status decides at once: 201 is a success, 422
        // a rejection.
        if (!isQuestion) return decide();
        if ([...requests.values()].includes(false)) return;
        clearTimeout(following);
        // A GET answered with 200 at second 5 settles the import as taken at second 8, unless
        // another kind of request leaves before that. A further GET answered meanwhile starts the
        // three seconds anew.
        following = setTimeout(decide, IMPORT_FOLLOWS_MS);
      }),
    ];
    stop = () => {
      clearTimeout(timer);
      clearTimeout(following);
      for (const stopListening of listeners) stopListening();
    };
  });
  // This promise and `answered` can both fail while the file is still being picked and nobody
  // awaits them; without a handler Node would report an unhandled rejection.
  outcome.catch(() => {});
  const answered = ending.step(() => outcome).finally(stop);
  answered.catch(() => {});
  return {
    begin: () => {
      hasBegun = true;
    },
    answered,
  };
}
