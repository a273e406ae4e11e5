import { errorCode } from '../../shared/values.ts';

const diskFullCodes = new Set(['SQLITE_FULL', 'ENOSPC', 'EDQUOT']);
const REPEAT_MS = 10 * 60 * 1000;

export const isDiskFullError = (error: unknown): boolean => diskFullCodes.has(errorCode(error));

interface Dependencies {
  showMessage(title: string, detail: string): unknown;
  getFreeMegabytes?(): Promise<number | null> | number | null;
  translate?(text: string): string;
  now?(): number;
}

/** Tells the user of a full disk, at most once in ten minutes; answers whether the error was one. */
export function createDiskFullNotifier(dependencies: Dependencies): (error: unknown) => boolean {
  const { showMessage, getFreeMegabytes = () => null, translate = (text) => text, now = Date.now } = dependencies;
  let lastNotice = Number.NEGATIVE_INFINITY;

  const show = async () => {
    const free = await Promise.resolve()
      .then(getFreeMegabytes)
      .catch(() => null);
    const lines = [
      translate('The disk is full, so Ferlane could not save your changes.'),
      translate(
        process.platform === 'darwin'
          ? 'Free some space on your Mac. Your existing data has not been changed.'
          : 'Free some space on your computer. Your existing data has not been changed.',
      ),
    ];
    if (free !== null && Number.isFinite(free)) lines.push(`${translate('Available disk space:')} ${free} MB.`);
    await showMessage(translate('Disk is full'), lines.join('\n\n'));
  };

  return (error) => {
    if (!isDiskFullError(error)) return false;
    if (now() - lastNotice >= REPEAT_MS) {
      lastNotice = now();
      show().catch(() => {});
    }
    return true;
  };
}
