import { execFileSync } from 'node:child_process';

/** Builds the app once before the journeys through it, on which no tutorial is to stand in the way. */
export default function buildForJourneys(): void {
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--mode', 'preview', '--logLevel', 'warn'];
  execFileSync(process.execPath, vite, {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production', TUTORIAL: '0' },
  });
}
