import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** What every start of the browser is given: a test machine may have no network and no display. */
export const CHROMIUM_ARGUMENTS = ['--disable-quic', '--disable-background-networking', '--no-first-run'];

/**
 * Finds the browser for the tests: the one that CHROMIUM_PATH names, one on the PATH, or the one that
 * came with the development packages.
 */
export async function findChromium(): Promise<string> {
  return process.env.CHROMIUM_PATH || installedChromium() || packagedChromium();
}

function installedChromium(): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).find(isExecutable);
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

async function packagedChromium(): Promise<string> {
  // The package unpacks the system libraries that the browser needs only when it believes to run there.
  process.env.AWS_EXECUTION_ENV = 'AWS_Lambda_nodejs22.x';
  const { default: chromium } = await import('@sparticuz/chromium');
  return chromium.executablePath();
}
