import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import type { GenerationOptions } from '../../../../tools/local-server/generation.ts';
import { demoAccount, startLocalServer } from '../../../../tools/local-server/local-server.ts';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import type { DesktopWindow } from '../../../desktop/types.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type {
  AiSettings,
  GenerationElsewhere,
  GenerationResult,
  GenerationStatusEvent,
} from '../../../shared/records/generation.ts';
import { AssetDatabase } from '../../persistence/asset-database.ts';
import { createAccountService } from '../account/account-service.ts';
import { createFileTurns } from '../assets/files/file-turns.ts';
import { createGenerationService } from './generation-service.ts';

export type Generated = GenerationResult & { title: string };

/** A library with photos, a server that generates within moments, and the program's starts on them. */
export async function openGenerations(options: GenerationOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-generation-'));
  const userData = join(folder, 'profile');
  const server = await startLocalServer({
    generation: { queuedMs: 20, processingMs: 20, perUserPerMinute: 1000, ...options },
  });
  const desktop = createMemoryDesktop();
  const account = createAccountService({
    origin: server.origin,
    sessionPath: join(userData, 'session'),
    encryptSecurely: desktop.secureStorage.encrypt,
    decryptSecurely: desktop.secureStorage.decrypt,
  });
  await account.login(demoAccount);
  mkdirSync(folder, { recursive: true });
  const library = new AssetDatabase(join(userData, 'ferlane.sqlite'));
  const preview = join(folder, 'preview.jpg');
  await sharp({ create: { width: 60, height: 40, channels: 3, background: '#345' } }).toFile(preview);
  /** Which files pictures were made of. */
  const pictured: string[] = [];

  /** What one start of the program has in its memory. It waits so long for a server that is out of reach. */
  function start(longestMs = 400) {
    const turns = createFileTurns();
    const told: GenerationStatusEvent[] = [];
    const toldOthers: GenerationElsewhere[] = [];
    const closed = new Set<number>();
    const service = createGenerationService({
      userData,
      request: account.generationRequest,
      getAccountId: () => (account.status().account ? 'demo' : null),
      getDatabase: () => library,
      messages: {
        to: (_window, _name, ...[event]) => void told.push(event as GenerationStatusEvent),
        toOthers: (_window, _name, ...[event]) => void toldOthers.push(event as GenerationElsewhere),
      },
      getCachedMediaPreview: async (path) => {
        pictured.push(String(path));
        return pathToFileURL(preview).href;
      },
      locateFfmpeg: () => 'ffmpeg',
      fileAt: turns.fileAt,
      holdFile: turns.runOn,
      polling: { initialDelayMs: 20, intervalMs: 20 },
      patience: { intervalMs: 20, longestMs },
    });
    const caller = (id = 1) => ({
      window: { id, isDestroyed: () => closed.has(id) } as DesktopWindow,
      isMainFrame: true,
      url: '',
    });
    return {
      told,
      toldOthers,
      close: (window: number) => void closed.add(window),
      elsewhere: (window: number) => service.handlers.getGenerationsElsewhere(caller(window)),
      service,
      generate: async (asset: AssetRecord, settings: Partial<AiSettings> = {}, batchId = 'click', window = 1) =>
        (await service.handlers.generateAiMetadata(caller(window), asset, settings, batchId)) as Generated,
      /** The page has saved the result. */
      saved: ({ jobId, clientTimings }: GenerationResult) =>
        service.handlers.reportAiGenerationTiming(caller(), jobId, { ...clientTimings, outcome: 'completed' }),
      /** As renaming does, once the files are in their places. */
      move(from: string, to: string) {
        library.moveAssets([{ from, to }]);
        turns.noteMoves([{ from, to }]);
      },
    };
  }

  return {
    server,
    account,
    library,
    pictured,
    start,
    photo(name: string): AssetRecord {
      const asset = assetAt(join(folder, name));
      library.registerAssets([asset]);
      return asset;
    },
    /** What waits to be saved or taken up again. */
    pending: (): Record<string, unknown>[] =>
      Object.values(JSON.parse(readFileSync(join(userData, 'pending-ai-jobs.json'), 'utf8'))),
    writePending: join(userData, 'pending-ai-jobs.json'),
    timings: () =>
      readFileSync(join(userData, 'ai-timings.jsonl'), 'utf8')
        .trim()
        .split('\n')
        .map((line) => JSON.parse(line)),
    async close() {
      await server.close();
      library.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
