import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { appSources } from './build/app-sources.ts';
import { findChromium } from './build/chromium.ts';
import { lightModules } from './build/light-modules-plugin.ts';
import { LongFilesFirst } from './build/long-files-first.ts';
import { UnsteadyTests } from './build/unsteady-tests.ts';
import { createSampleServer } from './server/index.ts';

const launchOptions = await findChromium();

/** A page that extensions put beside the app. Without it the browser gets the whole app under its address. */
const cookiePage: Plugin = {
  name: 'cookie-page',
  configureServer({ middlewares }) {
    middlewares.use('/cookie.html', (_request, response) => {
      response.setHeader('Content-Type', 'text/html').end('<!doctype html>');
    });
  },
};

/** One second, the usual limit, is too short for a machine that runs several browsers. */
const patience = { poll: { timeout: 10_000 } };

/** Sample servers for tests of screens. Each test that changes data has one of its own, such as `/_servers/saves`. */
const sampleServers: Plugin = {
  name: 'sample-servers',
  configureServer({ middlewares }) {
    middlewares.use(createSampleServer().handle);
    const servers = new Map<string, ReturnType<typeof createSampleServer>>();
    middlewares.use('/_servers', (request, response, next) => {
      const [, name = '', path = ''] = request.url?.match(/^\/(\w+)(.*)/) ?? [];
      const server = servers.get(name) ?? createSampleServer();
      servers.set(name, server);
      server.handle(Object.assign(request, { url: path }), response, next);
    });
  },
};

/** How many random histories of forms a test plays. */
const simulation = {
  histories: process.env.HISTORIES ? Number(process.env.HISTORIES) : undefined,
  seed: process.env.SEED ? Number(process.env.SEED) : undefined,
};

declare module 'vitest' {
  interface ProvidedContext {
    simulation: typeof simulation;
  }
}

export default defineConfig({
  ...appSources,
  test: {
    // Log lines only help where a test fails.
    silent: 'passed-only',
    reporters: ['default', new UnsteadyTests()],
    expect: patience,
    sequence: { sequencer: LongFilesFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{src,server,phone,build}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          // Most of the time would go into importing the same modules for every file.
          isolate: false,
          setupFiles: ['build/reset-app.ts'],
          sequence: { groupOrder: 1 },
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      {
        extends: true,
        plugins: [cookiePage, sampleServers, lightModules()],
        test: {
          name: 'browser',
          provide: { simulation },
          include: ['{src,phone}/**/*.browser.test.ts'],
          setupFiles: ['build/free-memory.ts'],
          sequence: { groupOrder: 2 },
          testTimeout: 30_000,
          browser: {
            enabled: true,
            headless: true,
            provider: playwright({ launchOptions }),
            instances: [{ browser: 'chromium' }],
            screenshotFailures: false,
          },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          globalSetup: './build/build-for-journeys.ts',
          sequence: { groupOrder: 3 },
          testTimeout: 180_000,
          // As long as the steps between the checks may take.
          expect: { poll: { timeout: 30_000 } },
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
