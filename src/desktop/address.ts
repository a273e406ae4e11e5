import { pathToFileURL } from 'node:url';

/** The address of a page file in the program folder, with its query, as the browser writes it. */
export function pageAddress(file: string, query: Record<string, string> = {}): string {
  const url = pathToFileURL(file);
  url.search = new URLSearchParams(query).toString();
  return url.href;
}
