import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Builds the app once before the journeys through it: as it goes to phones and web servers, and with a server and a
 * phone of its own. No tutorial is to stand in the way.
 */
export default async function buildForJourneys(): Promise<void> {
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'];
  const env = { ...process.env, NODE_ENV: 'production', TUTORIAL: '0' };
  const build = (...options: string[]) =>
    promisify(execFile)(process.execPath, [...vite, ...options], { env });
  await Promise.all([build(), build('--mode', 'preview')]);
}
