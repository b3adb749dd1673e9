import type { Breadcrumb as ClientBreadcrumb, ErrorEvent as CrashReport } from '@sentry/browser';
import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import { type Breadcrumb, followBreadcrumbs } from '../../framework/breadcrumbs';
import { maskSecrets } from '../../framework/mask-secrets';
import { logError, logProd } from '../logger';
import { createClientInfo } from '../start-up/client-info';
import { getServerVersion } from '../version-info';

declare module '../../framework/app' {
  interface Services {
    enhancedErrorReporter: CrashReports;
  }
}

type Client = typeof import('@sentry/browser');

const CATEGORY = 'KorvelMobile Log';

/**
 * Disabled parts of the client. Its breadcrumbs would record what users type and see, and its session messages aren't
 * used.
 */
const UNWANTED = ['Breadcrumbs', 'BrowserSession'];

/** Members of a report that are sent unchanged. All others may contain customer data. */
const PLAIN_MEMBERS = [
  'event_id',
  'timestamp',
  'level',
  'platform',
  'environment',
  'release',
  'sdk',
  'type',
  'user',
  'breadcrumbs',
] as const;

/**
 * Sends crashes, with the app's latest actions, to the configured service. Reports contain the version, the phone and
 * the user's id, but no secrets and no customer data.
 */
export class CrashReports {
  #client?: Client;
  #early: unknown[] = [];

  init(): void {
    const { enabled, url } = app.config.sentry;
    if (this.#client || !enabled || !url) return;
    const noteError = ({ error }: ErrorEvent) => this.#early.push(error);
    const noteRejection = ({ reason }: PromiseRejectionEvent) => this.#early.push(reason);
    addEventListener('error', noteError);
    addEventListener('unhandledrejection', noteRejection);
    import('@sentry/browser')
      .then((client) => this.#start(client))
      .catch(logError)
      .finally(() => {
        removeEventListener('error', noteError);
        removeEventListener('unhandledrejection', noteRejection);
      });
  }

  /** Stops recording breadcrumbs. Crashes are still reported. */
  dispose(): void {
    followBreadcrumbs();
  }

  #start(client: Client): void {
    const { sentry, appVersion, appBuild } = app.config;
    client.init({
      dsn: sentry.url,
      environment: 'production',
      release: `${appVersion}.${appBuild}`,
      maxBreadcrumbs: sentry.maxBreadcrumbs,
      // Otherwise the service stores the user's IP address.
      dataCollection: { userInfo: false },
      integrations: (defaults) => defaults.filter(({ name }) => !UNWANTED.includes(name)),
      beforeBreadcrumb: keepOwnBreadcrumb,
      beforeSend: completeReport,
    });
    client.setTags({ version: appVersion, build: appBuild });
    this.#client = client;
    if (sentry.enhancedErrorReporting)
      followBreadcrumbs(({ label, ...data }) => this.#add({ label, ...data }));
    this.#setUser();
    app.on('app:start', this.#setUser);
    app.on('app:sync:complete', this.#setUser);
    app.on('app:logout', () => this.#describeUser());
    for (const error of this.#early) client.captureException(error);
  }

  #add(data: Breadcrumb): void {
    this.#client?.addBreadcrumb({ category: CATEGORY, data });
  }

  #setUser = (): void => {
    // The client may be ready before the app is.
    this.#describeUser(app.api?.isAuthenticated() ? app.user.id : undefined);
  };

  #describeUser(id?: string): void {
    this.#client?.setUser({ username: 'anonymous', email: 'anonymous', id });
  }
}

export function keepOwnBreadcrumb(crumb: ClientBreadcrumb): ClientBreadcrumb | null {
  return crumb.category === CATEGORY ? { ...crumb, data: maskSecrets(crumb.data) } : null;
}

/** Adds details about the device and the server, and drops everything that may be private. */
export function completeReport(event: CrashReport): CrashReport {
  const { device, app: product } = app.clientInfo ?? createClientInfo();
  const { organizationSlug } = app.config.sentry;
  const serverUrl = app.api.isAuthenticated() ? app.loginManager.getServerUrl() : null;
  const report: CrashReport = {
    ...pick(event, PLAIN_MEMBERS),
    tags: {
      ...event.tags,
      serverUrl,
      native: app.isNative,
      osVersion: device.osVersion,
      uuid: device.uuid,
      device: device.model,
      offline: app.config.offline.enabled,
      serverVersion: getServerVersion(),
    },
    extra: {
      model: device.model,
      modelName: device.modelName,
      bundleId: product.bundleId,
      serverUrl: app.loginManager.getServerUrl(),
    },
    exception: event.exception && { values: event.exception.values?.map(maskException) },
  };
  const query = encodeURIComponent(`id:${event.event_id}`);
  logProd('SENTRY', event.event_id, `/organizations/${organizationSlug}/issues/?query=${query}`);
  return maskSecrets(report);
}

type Exception = NonNullable<NonNullable<CrashReport['exception']>['values']>[number];

/**
 * Removes query and hash from addresses, because they contain filters and search texts. Shortens script names so that
 * they match between installations. Drops the details of how the error was caught, which include the arguments of
 * timers.
 */
function maskException({ type, value, stacktrace }: Exception): Exception {
  const frames = stacktrace?.frames?.map((frame) => ({
    ...frame,
    filename: frame.filename?.replace(/^.*\/([^/]+\.js)(\?.*)?$/, 'app://~/$1'),
  }));
  return {
    type,
    value: value?.replace(/(https?:\/\/[^\s?#]+)[?#]\S*/g, '$1'),
    stacktrace: stacktrace && { ...stacktrace, frames },
  };
}
