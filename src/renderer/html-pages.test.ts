import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

// The browser would put its offer over the page, and send the user's own words to a stranger's server.
test.each(['index.html', 'account/index.html', 'updates/index.html', '../desktop/page/box.html'])(
  'the browser does not offer to translate %s',
  (page) => {
    const html = readFileSync(new URL(page, import.meta.url), 'utf8');
    expect(html).toMatch(/<meta name="google" content="notranslate"/);
  },
);
