import { browserslistToTargets } from 'lightningcss';
import { defineConfig } from 'vite';
import { appSources } from './build/app-sources.ts';
import { checkAreas } from './build/check-areas-plugin.ts';
import { addCompanyFiles } from './build/company-files-plugin.ts';
import { completeLicenses, LICENSES } from './build/licenses-plugin.ts';
import { localRun } from './build/local-run-plugin.ts';
import { oldestPhones } from './build/oldest-phones.ts';
import { readRunSettings } from './build/run-settings.ts';
import { LOCAL_BUILD } from './build/start-app.ts';

/** The log that users send to support names screens by their classes. */
const keepNames = { class: true, function: false };

const { ios, webView } = oldestPhones;

/**
 * `vite` and the mode "preview" run the app on this machine, with its own CRM server and phone. A plain build
 * has neither: it is what goes to phones and web servers.
 */
export default defineConfig(({ command, mode }) => {
  const isLocalRun = command === 'serve' || mode === 'preview';
  const run = readRunSettings();
  const listen = { port: run.port, strictPort: run.port !== undefined };
  return {
    ...appSources,
    // The page works from any folder of a server or a phone.
    base: './',
    plugins: [
      ...appSources.plugins,
      ...(isLocalRun ? [localRun(run)] : [checkAreas(), completeLicenses(), addCompanyFiles()]),
    ],
    server: listen,
    preview: listen,
    worker: { format: 'es' },
    // Phones get the same styles from `vite` as from a build.
    css: {
      transformer: 'lightningcss',
      lightningcss: { targets: browserslistToTargets([`chrome ${webView}`, `ios_saf ${ios}`]) },
    },
    // For the text that older phones show.
    define: {
      'import.meta.env.OLDEST_IOS': JSON.stringify(ios),
      'import.meta.env.OLDEST_WEB_VIEW': JSON.stringify(webView),
    },
    build: {
      target: [`chrome${webView}`, `ios${ios}`],
      outDir: isLocalRun ? LOCAL_BUILD : 'dist',
      emptyOutDir: true,
      license: { fileName: LICENSES },
      // Older web views just load each script when they need it.
      modulePreload: { polyfill: false },
      // The app is installed on the phone as a whole.
      chunkSizeWarningLimit: 2000,
      rolldownOptions: {
        input: [
          'index.html',
          'error-not-supported-platform.html',
          ...(isLocalRun ? ['phone/index.html', 'gallery/index.html'] : []),
        ],
        output: { minify: { compress: { keepNames }, mangle: { keepNames } } },
      },
    },
  };
});
