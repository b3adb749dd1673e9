import type { Breadcrumb as ClientBreadcrumb, ErrorEvent } from '@sentry/browser';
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
 * Sends crashes to the service that the settings name, with what the app did last. Reports hold the version, the
 * phone and the user's id; no secret, and nothing of a customer.
 */
export class CrashReports {
  #client?: Client;
  #early: unknown[] = [];

  init(): void {
    const { enabled, url } = app.config.sentry;
    if (this.#client || !enabled || !url) return;
    const noteEarly = ({ error }: ErrorEventInit) => this.#early.push(error);
    addEventListener('error', noteEarly);
    import('@sentry/browser')
      .then((client) => this.#start(client))
      .catch(logError)
      .finally(() => removeEventListener('error', noteEarly));
  }

  /** Leaves no more trail. Crashes are reported without one. */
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
      // The client's own trail would hold what users type and look at.
      integrations: (defaults) => defaults.filter(({ name }) => name !== 'Breadcrumbs'),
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
    app.on('app:logout', () => this.#describeUser(null, null));
    for (const error of this.#early) client.captureException(error);
  }

  #add(data: Breadcrumb): void {
    this.#client?.addBreadcrumb({ category: CATEGORY, data });
  }

  #setUser = (): void => {
    // The client may be there before the app is.
    const isSignedIn = Boolean(app.api?.isAuthenticated());
    this.#describeUser(isSignedIn ? app.user.id : null, isSignedIn ? app.loginManager.getServerUrl() : null);
  };

  #describeUser(id: string | null = null, serverUrl: string | null): void {
    this.#client?.setUser({ username: 'anonymous', email: 'anonymous', id: id ?? undefined });
    this.#client?.setTag('serverUrl', serverUrl);
  }
}

export function keepOwnBreadcrumb(crumb: ClientBreadcrumb): ClientBreadcrumb | null {
  return crumb.category === CATEGORY ? { ...crumb, data: maskSecrets(crumb.data) } : null;
}

/** Says what the app runs on, and takes out what is nobody else's business. */
export function completeReport(event: ErrorEvent): ErrorEvent {
  const { device, app: product } = app.clientInfo ?? createClientInfo();
  const { organizationSlug } = app.config.sentry;
  const report = {
    ...event,
    request: undefined,
    tags: {
      ...event.tags,
      native: app.isNative,
      osVersion: device.osVersion,
      uuid: device.uuid,
      device: device.model,
      offline: app.config.offline.enabled,
      serverVersion: getServerVersion(),
    },
    extra: {
      ...event.extra,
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

type Exception = NonNullable<NonNullable<ErrorEvent['exception']>['values']>[number];

/** Addresses lose what follows the path: filters and search texts. Scripts are named as in every other installation. */
function maskException({ value, stacktrace, ...exception }: Exception): Exception {
  const frames = stacktrace?.frames?.map((frame) => ({
    ...frame,
    filename: frame.filename?.replace(/^.*\/([^/]+\.js)(\?.*)?$/, 'app://~/$1'),
  }));
  return {
    ...exception,
    value: value?.replace(/(https?:\/\/[^\s?#]+)[?#]\S*/g, '$1'),
    stacktrace: stacktrace && { ...stacktrace, frames },
  };
}
