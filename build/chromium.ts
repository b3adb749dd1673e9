import { accessSync, constants, mkdirSync, writeFileSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { delimiter, join } from 'node:path';
import { chromium, type LaunchOptions } from 'playwright';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** For every start of the browser: a test machine may have no network and no display. */
const args = ['--disable-quic', '--disable-background-networking', '--no-first-run'];

/**
 * Finds the browser for the tests, and returns how to start it: the one in CHROMIUM_PATH, one on the PATH, the one from the
 * development packages, which only runs on Linux with an x64 processor, an installed Chrome or Edge, or Playwright's own.
 */
export async function findChromium(): Promise<LaunchOptions> {
  const executablePath = process.env.CHROMIUM_PATH || findOnPath() || (await unpackChromium());
  if (executablePath) return { executablePath, args };
  for (const place of [{ channel: 'chrome' }, { channel: 'msedge' }, {}]) {
    const options = { ...place, args };
    if (await canStart(options)) return options;
  }
  throw new Error('There is no browser for the tests. Install one with "npx playwright install chromium".');
}

function findOnPath(): string | undefined {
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

async function unpackChromium(): Promise<string | undefined> {
  if (process.platform !== 'linux' || process.arch !== 'x64') return undefined;
  // The package only unpacks the system libraries that the browser needs when it thinks that it runs on AWS Lambda.
  process.env.AWS_EXECUTION_ENV = 'AWS_Lambda_nodejs22.x';
  const { TMPDIR } = process.env;
  // It unpacks into the folder for temporary files, where other users of the machine can't start the browser.
  const folder = join(tmpdir(), `test-browser-${userInfo().username}`);
  mkdirSync(folder, { recursive: true });
  useFontsIn(folder);
  process.env.TMPDIR = folder;
  try {
    const { default: packed } = await import('@sparticuz/chromium');
    return await packed.executablePath();
  } finally {
    if (TMPDIR === undefined) delete process.env.TMPDIR;
    else process.env.TMPDIR = TMPDIR;
  }
}

/** The package brings a font, but its own configuration only looks for it directly in /tmp. */
function useFontsIn(folder: string): void {
  const places = `<dir>${join(folder, 'fonts')}</dir><cachedir>${join(folder, 'fonts-cache')}</cachedir>`;
  writeFileSync(join(folder, 'fonts.conf'), `<fontconfig>${places}</fontconfig>\n`);
  process.env.FONTCONFIG_PATH = folder;
}

async function canStart(options: LaunchOptions): Promise<boolean> {
  try {
    await (await chromium.launch(options)).close();
    return true;
  } catch {
    return false;
  }
}
