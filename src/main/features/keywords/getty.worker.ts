import { statSync } from 'node:fs';
import type { GettyLibraryStatus, GettyValidation } from '../../../shared/records/keyword.ts';
import { issues, reconcile } from '../../../shared/rules/getty-keywords.ts';
import { errorText } from '../../../shared/values.ts';
import { type GettyKeywordLibrary, openGettyKeywordLibrary } from './getty-library.ts';
import { GETTY_OPTIONS, type GettyMethods, type GettyWorkerAnswer, type GettyWorkerRequest } from './getty-service.ts';

const { libraryPath } = JSON.parse(process.env[GETTY_OPTIONS] ?? '{}');
let library: GettyKeywordLibrary | null = null;
let loaded = '';

const methods: {
  [Name in keyof GettyMethods]: (payload: GettyMethods[Name]['payload']) => GettyMethods[Name]['result'];
} = {
  status: (): GettyLibraryStatus => {
    const { count, version } = currentLibrary();
    return { available: true, count, version };
  },
  complete: ({ prefix, limit }) => currentLibrary().complete(prefix, limit),
  validate: ({ metadata = {} }): GettyValidation => {
    const dictionary = currentLibrary();
    return {
      metadata: reconcile(metadata, dictionary),
      issues: issues(metadata, dictionary),
      version: dictionary.version,
    };
  },
};

process.on('message', ({ id, method, payload }: GettyWorkerRequest) => {
  const answer = (message: GettyWorkerAnswer) => process.send?.(message);
  try {
    if (!Object.hasOwn(methods, method)) throw new Error('Unknown Getty keyword operation.');
    answer({ id, result: methods[method]((payload ?? {}) as never) });
  } catch (error) {
    answer({ id, error: errorText(error) });
  }
});

/** A dictionary that was replaced meanwhile is read anew; one that cannot be read leaves the old one in place. */
function currentLibrary(): GettyKeywordLibrary {
  const signature = signatureOf(libraryPath);
  if (!library || signature !== loaded) {
    library = openGettyKeywordLibrary(libraryPath);
    loaded = signature;
  }
  return library;
}

function signatureOf(file: string): string {
  const { ino, ctimeMs, mtimeMs, size } = statSync(file);
  const log = statSync(`${file}-wal`, { throwIfNoEntry: false });
  return [ino, ctimeMs, mtimeMs, size, log?.mtimeMs, log?.size].join(':');
}
