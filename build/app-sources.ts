import type { UserConfig } from 'vite';
import { icons } from './icons-plugin.ts';
import { templates } from './templates-plugin.ts';

/** How the app's sources are read, by the build and by the tests. */
export const appSources = {
  plugins: [templates(), icons()],
  // The database finds its other files beside itself.
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
} satisfies UserConfig;
