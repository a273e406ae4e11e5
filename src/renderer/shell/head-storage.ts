// Runs before anything else reads the page's storage: settings kept under the former prefix move to the
// present one. A setting that already has a value there wins.
const FORMER = 'pellwick.';
const formerKeys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '').filter(
  (key) => key.startsWith(FORMER),
);

for (const formerKey of formerKeys) {
  const key = `ferlane.${formerKey.slice(FORMER.length)}`;
  if (localStorage.getItem(key) === null) localStorage.setItem(key, localStorage.getItem(formerKey) ?? '');
  localStorage.removeItem(formerKey);
}

export {};
