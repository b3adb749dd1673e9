import type { IndexHtmlTransformResult, Plugin, PreviewServer, ViteDevServer } from 'vite';
import { createSampleServer, type SampleServerOptions } from '../server/index.ts';
import type { ConfigChanges } from '../src/app/config/config.ts';
import { loginSettings } from '../src/app/config/login.ts';
import { offline } from '../src/app/config/offline.ts';
import { SETTINGS_ID } from '../src/app/config/page-settings.ts';
import type { RunSettings } from './run-settings.ts';

/**
 * Adds to the page what a run on this machine needs: the sample CRM server under the same address, the settings
 * that point to it, and a stand-in for the phone.
 */
export function localRun(run: RunSettings): Plugin {
  const mountServer = ({ middlewares }: ViteDevServer | PreviewServer) => {
    const server = createSampleServer(run.server);
    middlewares.use((request, response, next) => {
      // Pages for developers, under addresses that are easy to type.
      request.url = request.url?.replace(/^\/(phone|gallery)(?=$|\?)/, '/$1/index.html');
      server.handle(request, response, next);
    });
  };
  return {
    name: 'local-run',
    configureServer: mountServer,
    configurePreviewServer: mountServer,
    transformIndexHtml: {
      order: 'pre',
      handler: (_page, { path }) => (path === '/index.html' ? pageParts(run) : undefined),
    },
  };
}

function pageParts(run: RunSettings): IndexHtmlTransformResult {
  return [
    {
      tag: 'script',
      attrs: { type: 'application/json', id: SETTINGS_ID },
      children: JSON.stringify(pageSettings(run)),
    },
    // In front of the app's own script, which finds the phone there when it starts.
    { tag: 'script', attrs: { type: 'module', src: '/phone/main.ts' } },
  ];
}

function pageSettings({
  scheme,
  isFirstLaunch,
  isWithoutTutorial,
  crashAddress,
  port,
  server,
}: RunSettings): ConfigChanges {
  return {
    siteUrl: isFirstLaunch ? '' : '/',
    loginSettings: {
      useHttps: false,
      ...describeSignIn(server?.signIn, `localhost:${port}`),
      ...(isFirstLaunch && { defaultServerUrl: '' }),
    },
    ...(scheme && { scheme }),
    korvelMaps: {
      tileUrl: '/_maps/tiles/{z}/{x}/{y}.svg',
      geocoderUrl: '/_maps/',
      routerUrl: '/_maps/',
    },
    ui: { showTutorial: !isWithoutTutorial },
    offline: { bulkLoad: { ...offline.bulkLoad, setupOnStartEnabled: !isWithoutTutorial } },
    ...(crashAddress && { sentry: { url: crashAddress } }),
  };
}

/** What the page has to say so that users can sign in as the sample server wants. */
export function describeSignIn(
  signIn: SampleServerOptions['signIn'],
  host: string,
): Partial<ConfigChanges['loginSettings']> {
  if (signIn === 'page') return { externalLoginOnly: true };
  if (signIn !== 'identity') return {};
  // The stand-in phone sees only on its own server that the identity service is done.
  const redirectUri = `http://${host}/rest/v10/sign-on/done`;
  return { defaultServerUrl: `no-ssl://${host}`, idm: { ...loginSettings.idm, redirectUri } };
}
