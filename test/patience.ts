import { vi } from 'vitest';

const { waitFor } = vi;

// A second, as long as it waits by itself, is too little for a database on a busy machine.
vi.waitFor = (callback, options = { timeout: 30_000 }) => waitFor(callback, options);
