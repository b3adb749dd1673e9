import type { IndexHtmlTransformResult, Plugin, PreviewServer, ViteDevServer } from 'vite';
import { createSampleServer, type SampleServerOptions } from '../server/index.ts';
import type { ConfigChanges } from '../src/app/config/config.ts';
import { loginSettings } from '../src/app/config/login.ts';
import { offline } from '../src/app/config/offline.ts';
import { SETTINGS_ID } from '../src/app/config/page-settings.ts';
import type { RunSettings } from './run-settings.ts';

/**
 * Adds everything to the page that a local run needs: the sample CRM server at the same address, the settings for it,
 * and a stand-in for the phone.
 */
export function localRun(run: RunSettings): Plugin {
  const mountServer = ({ middlewares }: ViteDevServer | PreviewServer) => {
    const server = createSampleServer(run.server);
    middlewares.use((request, response, next) => {
      // Pages for developers, at addresses that are easy to type.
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
    // Runs before the app's own script, which expects the phone when it starts.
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

/** The settings that let users sign in the way that the sample server requires. */
export function describeSignIn(
  signIn: SampleServerOptions['signIn'],
  host: string,
): Partial<ConfigChanges['loginSettings']> {
  // Without an identity service, the app needn't look for one, and starts with the login.
  const idm = { ...loginSettings.idm, clientId: '' };
  if (signIn !== 'identity') return { idm, externalLoginOnly: signIn === 'page' };
  // The stand-in phone can only detect the end of the identity service's sign-in on its own server.
  const redirectUri = `http://${host}/rest/v10/sign-on/done`;
  return { defaultServerUrl: `no-ssl://${host}`, idm: { ...loginSettings.idm, redirectUri } };
}
