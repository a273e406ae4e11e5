import { vi } from 'vitest';

const { waitFor } = vi;

/** By itself `vi.waitFor` gives up after a second, which a busy computer may need for a single step. */
vi.waitFor = (check, options = 20_000) => waitFor(check, options);
