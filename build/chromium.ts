import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** Arguments for every start of the browser: a test machine may have no network and no display. */
export const CHROMIUM_ARGUMENTS = ['--disable-quic', '--disable-background-networking', '--no-first-run'];

/**
 * Finds the browser for the tests: the one in CHROMIUM_PATH, one on the PATH, or the one from the development packages.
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
  // The package only unpacks the system libraries that the browser needs when it thinks that it runs on AWS Lambda.
  process.env.AWS_EXECUTION_ENV = 'AWS_Lambda_nodejs22.x';
  const { default: chromium } = await import('@sparticuz/chromium');
  return chromium.executablePath();
}
