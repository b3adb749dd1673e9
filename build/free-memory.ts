import { afterAll } from 'vitest';
import { cdp } from 'vitest/browser';

/**
 * The browser keeps 2 MB in its folder for temporary files for each script that a page has loaded, until it collects its
 * garbage. It does that too rarely by itself: a page that runs many test files takes up gigabytes, and can crash.
 */
afterAll(() => cdp().send('HeapProfiler.collectGarbage'));
