import { runnerImport } from 'vite';

// The benchmarks are written in TypeScript, like everything else here.
await runnerImport(new URL('main.ts', import.meta.url).pathname, { configFile: false });
