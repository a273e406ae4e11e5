/*
 * Plays a signed-in portal on top of the in-memory desktop: it answers the scripts and browser
 * commands sent to a page from a list of batches, and fires the network events that go with an
 * upload. Files given to a page land in the batch it has open, and each is handed to `take`, where
 * a test decides how it arrives. The returned object is live, so a test reads and changes the same
 * batches and switches that the answers come from. All played pages share them.
 */
import { basename } from 'node:path';
import { createMemoryDesktop } from '../../../../desktop/memory.fixture.ts';
import type { PortalPage } from '../../../../desktop/types.ts';
import { localDate } from './batch-names.ts';

type MemoryPage = ReturnType<typeof createMemoryDesktop>['control']['portalPages'][number];

interface PlayedFile {
  filename: string;
  /** The portal has a record of it. */
  isListed: boolean;
  /** Its card shows a placeholder. */
  isLoading: boolean;
}

const portal = 'https://esp.test/contribute/batches';

/** Getty's portal behind a page without a browser, for hours that a test cannot wait: a signed-in list of batches. */
export function playGetty() {
  const desktop = createMemoryDesktop();
  const batches: { id: string; name: string; files: PlayedFile[] }[] = [];
  // Counted across all pages, which keeps request ids and default store addresses distinct.
  let requests = 0;
  // The last text typed, which names the next batch when its form is submitted.
  let typed = '';
  const played = {
    portals: desktop.portals,
    batches,
    /** Whether files can be taken out of a batch. */
    letsRemove: true,
    /** Every file that the page was given, in order. */
    given: [] as string[],
    /** What becomes of a file that the page is given; by default it arrives at once. */
    take: (_file: PlayedFile, _send: (bytes: number) => { finish(): void }): void => {},
  };
  // New batches go to the front, where the answer with a new batch's address looks for them. Ids
  // count up from 1.
  const add = (name: string) => batches.unshift({ id: String(batches.length + 1), name, files: [] });
  add(localDate());

  const play = (page: MemoryPage) => {
    // Away from a batch's address this is a fresh empty list, so files given there are lost.
    const open = () => batches.find(({ id }) => page.window.url() === `${portal}/${id}`)?.files ?? [];
    // The size is told at once but the answer waits for `finish`, so a test can hold an upload
    // open for as long as it likes.
    const send = (bytes: number, url = `https://store.test/${requests}`) => {
      const requestId = ++requests;
      page.fire('Network.requestWillBeSent', { requestId, request: { url } });
      page.fire('Network.requestWillBeSentExtraInfo', { requestId, headers: { 'Content-Length': String(bytes) } });
      return {
        finish: () => {
          page.fire('Network.responseReceived', { requestId, response: { url, status: 200 } });
          page.fire('Network.loadingFinished', { requestId });
        },
      };
    };
    const giveFiles = (paths: string[]) => {
      // The metadata CSV joins no batch. Its request names no method, so the import's watcher
      // takes it for the import itself and not for a question.
      if (paths[0]?.endsWith('.csv')) return send(500, 'https://esp.test/api/submission/v1/csv_templates').finish();
      for (const filename of paths.map((path) => basename(path))) {
        const file = { filename, isListed: true, isLoading: false };
        played.given.push(filename);
        open().push(file);
        played.take(file, send);
      }
    };
    /** By what only one script holds. */
    const answers: [string, (script: string) => unknown][] = [
      ['/company/privacy-policy', () => false],
      [
        "method: 'DELETE'",
        (script) => {
          // From `"2/contributions/a.jpg"` this takes batch 2 and the file a.jpg; files have their
          // names for ids here.
          const [, id, name] = /"(\w+)\/contributions\/([^"]+)"/.exec(script) ?? [];
          const batch = batches.find((one) => one.id === id);
          if (batch && played.letsRemove) batch.files = batch.files.filter(({ filename }) => filename !== name);
        },
      ],
      ['navigator.onLine', () => true],
      [
        'with_asset_view_data',
        (script) => {
          const id = /submission_batches\/(\w+)/.exec(script)?.[1];
          const files = batches.find((batch) => batch.id === id)?.files.filter(({ isListed }) => isListed);
          if (!files) return { status: 404 };
          const items = files.map(({ filename }) => ({ id: filename, filename, status: '' }));
          return script.includes('.then') ? items : { items };
        },
      ],
      ['ghost-loader', () => open().map(({ filename, isLoading }) => ({ text: filename, isLoading }))],
      ['all(\'[data-testid="item-card"]\').length;', () => open().length],
      [
        'all(\'[data-testid="item-card"]\').length >=',
        (script) => open().length >= Number(/>= (\d+)/.exec(script)?.[1]),
      ],
      ["closest('label')", () => 'Photo'],
      ['search-and-filter-drawer', () => false],
      [
        'submission-type-label',
        () => ({
          cards: batches.map(({ id, name, files }) => ({
            name,
            type: 'Photo',
            link: `${portal}/${id}`,
            count: files.length,
          })),
          number: 1,
          hasNext: false,
        }),
      ],
      ["?.value ?? ''", () => ['istock_creative_still', typed]],
      ['requestSubmit', () => add(typed)],
      ['isCalled', () => `${portal}/${batches[0]?.id}`],
      ['getBoundingClientRect', () => ({ x: 1, y: 1, isFocused: true })],
    ];
    page.respond = (asked) => {
      if ('script' in asked) {
        // The first entry whose text occurs in the script answers it, so order matters where
        // several would fit. Any other script gets `true`, which ends a wait for a condition at
        // once.
        const [, answer] = answers.find(([part]) => asked.script.includes(part)) ?? [];
        return answer ? answer(asked.script) : true;
      }
      const { method, params } = asked;
      if (method === 'Input.insertText') typed = String(params.text);
      // Any key going down opens a file picker, whichever control has the focus.
      if (params.type === 'keyDown') page.fire('Page.fileChooserOpened', { backendNodeId: 1 });
      if (method === 'DOM.setFileInputFiles') giveFiles(params.files as string[]);
      // One reply serves the remaining commands: it has the fields read after asking for the
      // document's root and then for a node in it.
      return { root: { nodeId: 1 }, nodeId: 2 };
    };
  };
  const { open } = desktop.portals;
  // Replaced on the same object that `played` hands out, so profiles opened through it make played
  // pages.
  desktop.portals.open = (name) => {
    const profile = open(name);
    const createPage = async (options: Parameters<typeof profile.createPage>[0]): Promise<PortalPage> => {
      const page = await profile.createPage(options);
      // Relies on the page just made being the last in the list.
      const made = desktop.control.portalPages.at(-1);
      if (made) play(made);
      return page;
    };
    return { ...profile, createPage };
  };
  return played;
}
