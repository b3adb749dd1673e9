import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Builds the app once before the journeys: the version for phones and web servers, and one with its own server and
 * stand-in phone. The tutorial is off, because it would cover the screens.
 */
export default async function buildForJourneys(): Promise<void> {
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'];
  const env = { ...process.env, NODE_ENV: 'production', TUTORIAL: '0' };
  const build = (...options: string[]) =>
    promisify(execFile)(process.execPath, [...vite, ...options], { env });
  await Promise.all([build(), build('--mode', 'preview')]);
}
