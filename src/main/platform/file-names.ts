import { parse } from 'node:path';

/** Lower case, with its dot, as the sets of media types name it. */
export const extensionOf = (path: string): string => parse(path).ext.toLowerCase();

/** What a vector file and its companions have in common. */
export const stemOf = (path: string): string => parse(path).name.toLocaleLowerCase();
