import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, normalize } from 'node:path/posix';
import { createSampleServer } from '../server/index.ts';
import { journey } from './journey.ts';

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
};

const read = (page: string) => readFileSync(new URL(`../docs/${page}.md`, import.meta.url), 'utf8');

/** The headers that the documentation tells administrators to set. */
const [, POLICY = ''] = read('on-a-web-server').match(/Content-Security-Policy "(.*)"/) ?? [];
const CROSS_ORIGIN = [...read('on-a-phone').matchAll(/^(Access-Control-[\w-]+): (.*)$/gm)];

/** Starts a server on a free port. */
async function listen(answer: RequestListener): Promise<{ origin: string; close(): void }> {
  const http = createServer(answer);
  await new Promise<void>((resolve) => http.listen(0, 'localhost', resolve));
  const close = () => {
    http.close();
    http.closeAllConnections();
  };
  return { origin: `http://localhost:${(http.address() as AddressInfo).port}`, close };
}

/**
 * The built app on a company's web server, which follows the documentation. The CRM has the same address, unless the app is at
 * the root.
 */
export const webServerJourney = journey
  .extend('folder', () => '/')
  .extend('company', async ({ server, folder }, { onCleanup }) => {
    const crm = createSampleServer(server);
    /** The files that the server no longer has. */
    let gone: RegExp | undefined;
    const serveFile = async (name: string, response: ServerResponse, crmAddress: string) => {
      const file = gone?.test(name) ? undefined : await readFile(`dist/${name}`).catch(() => undefined);
      const policy = POLICY.replace('https://crm.example.com', crmAddress).replaceAll('https:', 'http:');
      response.writeHead(file ? 200 : 404, {
        'Content-Type': types[extname(name)] ?? 'application/octet-stream',
        'Cache-Control': file && name.startsWith('assets/') ? 'max-age=31536000, immutable' : 'no-cache',
        'Content-Security-Policy': policy,
      });
      response.end(name === 'index.html' && file ? addSettings(String(file), crmAddress) : file);
    };
    const appServer = await listen((request, response) => {
      const path = normalize(request.url?.split('?')[0] ?? '');
      if (!path.startsWith(folder)) crm.handle(request, response);
      else serveFile(path.slice(folder.length) || 'index.html', response, crmServer.origin);
    });
    const ownServer = await listen((request, response) => {
      for (const [, name = '', value = ''] of CROSS_ORIGIN)
        response.setHeader(name, value.replace('https://app.example.com', appServer.origin));
      if (request.method === 'OPTIONS') response.writeHead(204).end();
      else crm.handle(request, response);
    });
    const crmServer = folder === '/' ? ownServer : appServer;
    onCleanup(() => {
      for (const each of [appServer, ownServer]) each.close();
    });
    return {
      address: appServer.origin + folder,
      /** Deletes files, like a release. */
      remove(files: RegExp) {
        gone = files;
      },
    };
  });

function addSettings(page: string, crm: string): string {
  const settings = {
    siteUrl: crm,
    loginSettings: { defaultServerUrl: crm },
    ui: { showTutorial: false },
    korvelMaps: {
      tileUrl: `${crm}/_maps/tiles/{z}/{x}/{y}.svg`,
      geocoderUrl: `${crm}/_maps/`,
      routerUrl: `${crm}/_maps/`,
    },
  };
  const script = `<script type="application/json" id="settings">${JSON.stringify(settings)}</script>`;
  return page.replace('<head>', `<head>${script}`);
}
