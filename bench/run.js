import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

// The benchmarks are written in TypeScript, like everything else here.
await runnerImport(fileURLToPath(new URL('main.ts', import.meta.url)), { configFile: false });
