import { rm } from 'node:fs/promises';
import type { AccountRecord } from '../../../shared/records/account.ts';
import { isRecord } from '../../../shared/values.ts';
import { createChain } from '../../platform/chain.ts';
import { type Encryption, readSecretFile, writeSecretFile } from '../../security/secret-file.ts';
import { validateAccount } from './account-record.ts';

interface AccountSnapshot {
  account: AccountRecord;
  verifiedAt: number;
}

/** Whether what is about to be written is still wanted: a sign-out may have come in between. */
type IsCurrent = () => boolean;

/** The encrypted session token, and beside it the account as last confirmed, for a start without a connection. */
interface SessionFiles {
  readToken(): Promise<string>;
  writeToken(token: string, isCurrent: IsCurrent): Promise<void>;
  /** Null when there is none, or none that may still be used. */
  readSnapshot(nowMs: number): Promise<AccountSnapshot | null>;
  writeSnapshot(snapshot: AccountSnapshot, isCurrent: IsCurrent): Promise<void>;
  remove(): Promise<void>;
}

interface Dependencies extends Encryption {
  sessionPath: string;
}

export function createSessionFiles({ sessionPath, ...encryption }: Dependencies): SessionFiles {
  const snapshotPath = `${sessionPath}.account`;
  const read = (path: string) => readSecretFile(path, encryption);
  const inTurn = createChain();

  const write = (path: string, text: string, isCurrent: IsCurrent) =>
    inTurn(() => writeSecretFile(path, text, encryption, isCurrent));

  return {
    readToken: () => read(sessionPath),
    writeToken: (token, isCurrent) => write(sessionPath, token, isCurrent),
    readSnapshot: async (nowMs) => {
      try {
        const saved: unknown = JSON.parse(await read(snapshotPath));
        if (!isRecord(saved) || !Number.isFinite(saved.verifiedAt)) return null;
        return { account: validateAccount(saved.account, nowMs), verifiedAt: Number(saved.verifiedAt) };
      } catch {
        return null;
      }
    },
    writeSnapshot: (snapshot, isCurrent) => write(snapshotPath, JSON.stringify(snapshot), isCurrent).catch(() => {}),
    remove: () =>
      inTurn(async () => {
        const removals = await Promise.allSettled([sessionPath, snapshotPath].map((path) => rm(path, { force: true })));
        for (const removal of removals) if (removal.status === 'rejected') throw removal.reason;
      }),
  };
}
