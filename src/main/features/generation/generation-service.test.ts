import { writeFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openGenerations } from './generation-service.fixture.ts';

let setup: Awaited<ReturnType<typeof openGenerations>>;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  setup = await openGenerations();
});

afterEach(async () => {
  await setup.close();
  vi.restoreAllMocks();
});

test.each([
  ['DSC_4534.jpg', { location: 'Porto, Portugal' }, 'Porto, Portugal'],
  ['IMG_0001.jpg', {}, 'Photograph'],
  ['old-harbour_IMG2.jpg', { location: 'Porto' }, 'Old harbour in Porto'],
])('the words for %s come from what is known of it', async (name, metadata, title) => {
  const { photo, start } = setup;
  expect(await start().generate({ ...photo(name), metadata })).toMatchObject({ title });
});

test('a result is kept on the server until the page has saved it', async () => {
  const { server, photo, start, pending, library } = setup;
  const program = start();
  const result = await program.generate(photo('harbour-boats.jpg'), { keywordMax: 10 });
  expect(result).toMatchObject({ title: 'Harbour boats', credits: 1, historySaved: true });
  expect(program.told.map(({ state }) => state)).toEqual(expect.arrayContaining(['preparing', 'queued', 'completed']));
  expect(library.getAiGenerationHistory()).toMatchObject([{ id: result.historyId, settings: { keywordMax: 10 } }]);
  expect(pending()).toMatchObject([{ phase: 'accepted', job_id: result.jobId }]);
  expect(server.jobs).toMatchObject([{ isAcknowledged: false }]);

  await program.saved(result);
  expect(server.jobs).toMatchObject([{ isAcknowledged: true }]);
  expect(pending()).toEqual([]);
  expect(setup.timings()).toMatchObject([{ job_id: result.jobId, outcome: 'completed', resumed: false }]);
});

test('every window knows what is being written, and gets the words whose own window has closed', async () => {
  const { photo, start } = setup;
  const program = start();
  const [first, second] = [photo('harbour.jpg'), photo('boats.jpg')];
  const both = [program.generate(first, {}, 'click', 1), program.generate(second, {}, 'other click', 2)];
  expect(await program.elsewhere(1)).toEqual([{ assetPath: second.path, state: expect.any(String) }]);
  program.close(2);
  const [, result] = await Promise.all(both);
  expect(program.toldOthers.filter(({ state }) => state === 'ended')).toEqual(
    expect.arrayContaining([
      { assetPath: first.path, state: 'ended' },
      { assetPath: second.path, state: 'ended', orphan: { asset: second, result } },
    ]),
  );
  expect(await program.elsewhere(1)).toEqual([]);
});

test('what was cut short goes on at the next start: one job, one charge, one row in the history', async () => {
  const { server, photo, start, library, account } = setup;
  const asset = photo('harbour.jpg');
  const first = await start().generate(asset);
  server.steer('ai/batch', { cutAfter: 0 });
  await expect(start().generate(asset)).rejects.toMatchObject({ mayBeCharged: true });
  server.behave();

  const again = await start().generate(asset);
  expect(again).toMatchObject({ jobId: first.jobId, historyId: first.historyId, clientTimings: { resumed: true } });
  expect(server.jobs).toHaveLength(1);
  expect(library.getAiGenerationTotals()).toEqual({ count: 1, credits: 1 });
  expect((await account.refresh()).account?.credits.wallet.available_units).toBe(261_500);
});

test('a submission whose answer was lost is sent again unchanged, although the photo’s words are others now', async () => {
  const { server, photo, start } = setup;
  const asset = photo('harbour.jpg');
  server.steer('ai/submit', { cutAfter: 0 });
  await expect(start().generate(asset)).rejects.toMatchObject({ mayBeCharged: true, code: 'ENETUNREACH' });
  server.behave();
  const again = await start().generate({ ...asset, metadata: { location: 'Porto' } }, { keywordMax: 7 });
  expect(again.title).toBe('Harbour');
  expect(server.jobs).toHaveLength(1);
});

test.each([
  ['refused', { status: 403, code: 'insufficient_credits' }, 'You do not have enough Ferlane credits.', undefined, 0],
  ['refused without a reason', { status: 500 }, 'Account service is unavailable. Please retry.', true, 1],
  ['in conflict with another', { status: 409, code: 'idempotency_conflict' }, /conflicts with an existing/, true, 0],
  ['answered with nonsense', { body: '<html>' }, 'Ferlane returned an invalid response. Please retry.', true, 1],
])(
  'a submission %s says truly whether it may have cost something',
  async (_, behaviour, message, mayBeCharged, kept) => {
    const { server, photo, start, pending } = setup;
    server.steer('ai/submit', behaviour);
    const failure = await start()
      .generate(photo('harbour.jpg'))
      .catch((error) => error);
    expect(failure.message).toMatch(message);
    expect(failure.mayBeCharged).toBe(mayBeCharged);
    expect(pending()).toHaveLength(kept);
  },
);

test('a short break fails nothing, whatever was asked when it began', async () => {
  const { server, photo, start, library } = setup;
  const program = start(60_000);
  const routes = ['ai/limits', 'ai/submit', 'ai/batch', 'ai/ack'];
  const photos = ['a.jpg', 'b.jpg', 'c.jpg', 'd.jpg'].map(photo);
  const results = photos.map(async (asset, index) => {
    await setTimeout(index * 25);
    const result = await program.generate(asset);
    await program.saved(result);
  });
  for (const route of routes) server.steer(route, { cutAfter: 0 });
  await setTimeout(200);
  server.behave();
  await Promise.all(results);
  expect(server.jobs.map(({ isAcknowledged }) => isAcknowledged)).toEqual([true, true, true, true]);
  expect(library.getAiGenerationTotals()).toEqual({ count: 4, credits: 4 });
  expect(setup.pending()).toEqual([]);
});

test('without a server nothing is charged, and nothing is kept that could not have left', async () => {
  const { server, photo, start, pending } = setup;
  const program = start();
  await program.saved(await program.generate(photo('first.jpg')));
  await server.close();
  const failure = await program.generate(photo('harbour.jpg')).catch((error) => error);
  expect(failure).toMatchObject({ message: 'Unable to reach Ferlane. Check your connection and retry.', unsent: true });
  expect(failure.mayBeCharged).toBeUndefined();
  expect(pending()).toEqual([]);
});

test.each([
  ['fail-harbour.jpg', 'Metadata generation failed (provider_error). Reserved Ferlane credits were released.'],
  ['title-harbour.jpg', /^The AI returned an empty, overlong, or invalid title/],
  ['broke-harbour.jpg', 'no credits left'],
])('the job of %s fails and costs nothing', async (name, message) => {
  const { photo, start, pending, account } = setup;
  const failure = await start()
    .generate(photo(name))
    .catch((error) => error);
  expect(failure.message).toMatch(message);
  expect(failure.mayBeCharged).toBeUndefined();
  expect(pending()).toEqual([]);
  expect((await account.refresh()).account?.credits.wallet.available_units).toBe(262_500);
  await vi.waitFor(() => expect(setup.timings()).toMatchObject([{ outcome: 'failed' }]));
});

test('a job that the server has forgotten ends the wait for it; the next try makes a new one', async () => {
  const { server, photo, start, pending } = setup;
  const asset = photo('harbour.jpg');
  await start().generate(asset);
  server.forgetJobs();
  await expect(start().generate(asset)).rejects.toMatchObject({
    message: 'This server answer has expired. Generate again to create a new result.',
    mayBeCharged: true,
  });
  expect(pending()).toEqual([]);
  expect(await start().generate(asset)).toMatchObject({ title: 'Harbour' });
});

test('results follow photos that exchange their names, in the queue, on the server and over a restart', async () => {
  const { photo, start, library, pictured } = setup;
  const [lake, town] = [photo('lake.jpg'), photo('town.jpg')];
  const program = start();
  const exchange = (run: typeof program) => {
    run.move(lake.path, `${lake.path}.tmp`);
    run.move(town.path, lake.path);
    run.move(`${lake.path}.tmp`, town.path);
  };
  const results = [program.generate(lake), program.generate(town)];
  exchange(program);
  const [ofLake, ofTown] = await Promise.all(results);
  // The names are those of the request, the pictures and places those of the files.
  expect(ofLake).toMatchObject({ title: 'Lake', assetPath: town.path });
  expect(ofTown).toMatchObject({ title: 'Town', assetPath: lake.path });
  expect(pictured).toEqual([town.path, lake.path]);
  expect(library.getAiGenerationHistory().map(({ assetName, assetPath }) => [assetName, assetPath])).toEqual(
    expect.arrayContaining([
      ['lake.jpg', town.path],
      ['town.jpg', lake.path],
    ]),
  );

  exchange(program);
  const next = start();
  expect(await next.generate(lake)).toMatchObject({ jobId: ofLake?.jobId });
  expect(await next.generate(town)).toMatchObject({ jobId: ofTown?.jobId });
  expect(library.getAiGenerationTotals().count).toBe(2);
});

test('a photo that takes the name of a deleted one does not get its result', async () => {
  const { photo, start, server } = setup;
  const [deleted, renamed] = [photo('lake.jpg'), photo('town.jpg')];
  await start().generate({ ...deleted, path: `${deleted.path}.gone` });
  const program = start();
  program.move(renamed.path, `${deleted.path}.gone`);
  expect(await program.generate({ ...renamed, path: `${deleted.path}.gone` })).toMatchObject({ title: 'Town' });
  expect(server.jobs).toHaveLength(2);
});

test('the first refusal that holds for all ends a click; another window’s click goes on', async () => {
  const { server, photo, start } = setup;
  const program = start();
  server.steer('ai/limits', { body: '{"max_pending":1,"per_user_per_minute":100}' });
  server.steer('ai/submit', { status: 403, code: 'insufficient_credits' }, 1);
  const names = ['a.jpg', 'b.jpg', 'c.jpg'];
  const outcomes = await Promise.allSettled([
    ...names.map((name) => program.generate(photo(name))),
    program.generate(photo('other.jpg'), {}, 'click', 2),
  ]);
  const messages = outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason.message : 'done'));
  const stopped = 'Batch stopped: You do not have enough Ferlane credits.';
  expect(messages).toEqual(['You do not have enough Ferlane credits.', stopped, stopped, 'done']);
  await expect(program.generate(photo('late.jpg'))).rejects.toMatchObject({ message: stopped, code: 'batch_stopped' });
  expect(program.service.isGenerating()).toBe(false);
});

test('Getty keywords for a photo with all words need no picture, and no other result', async () => {
  const { photo, start, pictured } = setup;
  const words = { title: 'A harbour', description: 'Harbour', keywords: ['sea'] };
  const asset = { ...photo('harbour.jpg'), metadata: words };
  const getty = { generateGetty: true, generationMode: 'getty' } as const;
  expect(await start().generate(asset, getty)).toMatchObject({ ...words, gettyOnly: true, credits: 0.5 });
  expect(pictured).toEqual([]);

  const other = { ...photo('lake.jpg'), metadata: words };
  await start().generate(other);
  await expect(start().generate(other, getty)).rejects.toMatchObject({
    message: expect.stringMatching(/^A previous ordinary metadata operation is pending/),
    mayBeCharged: true,
  });
});

test('a damaged list of pending operations is left as it is', async () => {
  const { photo, start, pending, writePending, server } = setup;
  for (const content of ['{"a":{"operation_id":"with blank"}}', '[]']) {
    writeFileSync(writePending, content);
    await expect(start().generate(photo('harbour.jpg'))).rejects.toThrow('Pending generation state could not be read.');
    expect(JSON.stringify(pending())).toContain(content === '[]' ? '' : 'with blank');
  }
  expect(server.jobs).toEqual([]);
});

test('prices are asked for once an hour', async () => {
  const { server, start } = setup;
  const { service } = start();
  const prices = await Promise.all([service.refreshGenerationPricing(), service.refreshGenerationPricing()]);
  expect(await service.refreshGenerationPricing()).toMatchObject({ units_per_credit: 1000 });
  expect(prices[0]).toEqual(prices[1]);
  expect(server.requests.filter(({ route }) => route === 'ai/limits')).toHaveLength(1);
});
