import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright';
import { findChromium } from '../build/chromium.ts';

/**
 * Measures a page in a browser that keeps its files on disk, as a phone does. The usual pages of tests are private: the
 * browser then keeps the files in another process, and each access by the stand-in phone's database takes over a
 * millisecond.
 */
export async function measureWithFiles<Result>(
  options: object,
  measure: (page: Page) => Promise<Result>,
): Promise<Result> {
  const profile = await mkdtemp(join(tmpdir(), 'phone-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...(await findChromium()),
    ...options,
  });
  try {
    return await measure(await context.newPage());
  } finally {
    await context.close();
    await rm(profile, { recursive: true, maxRetries: 5 });
  }
}
