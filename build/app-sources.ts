import type { UserConfig } from 'vite';
import { icons } from './icons-plugin.ts';
import { templates } from './templates-plugin.ts';

/** How the app's sources are read, by the build and by the tests. */
export const appSources = {
  plugins: [templates(), icons()],
  resolve: {
    alias: [
      // Neither Backbone nor the app needs its requests and animations.
      { find: /^jquery$/, replacement: 'jquery/slim' },
      // The same library in one file, which the build makes smaller than its many modules.
      { find: /^underscore$/, replacement: 'underscore/underscore-esm-min.js' },
    ],
  },
  optimizeDeps: {
    // The database finds its other files beside itself.
    exclude: ['@sqlite.org/sqlite-wasm'],
    // What is imported only when it is needed would reload the page then.
    include: ['dompurify', 'libheif-js/libheif-wasm/libheif-bundle.mjs', 'squire-rte'],
  },
} satisfies UserConfig;
