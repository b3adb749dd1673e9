import type { UserConfig } from 'vite';
import { codeVersions } from './code-versions-plugin.ts';
import { icons } from './icons-plugin.ts';
import { templates } from './templates-plugin.ts';

/** Settings for reading the app's sources, shared by the build and the tests. */
export const appSources = {
  plugins: [templates(), icons(), codeVersions()],
  resolve: {
    alias: [
      // Neither Backbone nor the app uses jQuery's requests and animations.
      { find: /^jquery$/, replacement: 'jquery/slim' },
      // The same library as a single file, which compresses better than its many modules.
      { find: /^underscore$/, replacement: 'underscore/underscore-esm-min.js' },
    ],
  },
  optimizeDeps: {
    // The database looks for its other files in its own folder.
    exclude: ['@sqlite.org/sqlite-wasm'],
    // Bundle these in advance. Otherwise the first import of one of them would reload the page.
    include: ['@sentry/browser', 'dompurify', 'libheif-js/libheif-wasm/libheif-bundle.mjs', 'squire-rte'],
  },
} satisfies UserConfig;
