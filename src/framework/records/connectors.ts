import { mapValues, omit } from 'lodash-es';
import type { HttpError } from '../api/http-error';
import { app } from '../app';

declare module '../app' {
  interface Services {
    connectorsManager: ConnectorsManager;
  }
}

/** An external service that the server can call. */
export interface Connector {
  testing_enabled?: boolean;
  test_passed?: boolean;
  field_mapping?: { beans?: Record<string, Record<string, string>> };
  /** Identifies the server's answer that the connector came with. */
  connectorHash?: string;
  /** Whether it met the criteria of the last check. */
  _isValid?: boolean;
  [member: string]: unknown;
}

type Connectors = Record<string, Connector>;

export interface ConnectorCheck {
  name: string;
  /** Members that must be set on the connector. "test_passed" also requires that testing is enabled. */
  criteria: string[];
  success?: (connector: Connector) => void;
  /** Without a connector if the server doesn't have it. `failure` is set if the server couldn't be asked. */
  error?: (connector?: Connector, failure?: HttpError) => void;
}

const CACHE_KEY = 'connectors';

/** Stores the server's connectors and checks whether they can be used. */
export class ConnectorsManager {
  /**
   * Checks the cached connector first. If it's missing or can't be used, the list is loaded from the server and checked
   * again, which calls back a second time.
   */
  checkConnector(check: ConnectorCheck): void {
    if (this.#evaluate(readCache(), check)) return;
    this.getConnectors(
      (connectors) => {
        if (connectors[check.name]) this.#evaluate(connectors, check);
        else check.error?.();
      },
      (failure) => check.error?.(undefined, failure),
    );
  }

  /** Loads the list from the server and caches it. */
  getConnectors(callback: (connectors: Connectors) => void, onError?: (failure: HttpError) => void): void {
    const success = ({ connectors, _hash }: { connectors?: Connectors; _hash?: string } = {}) => {
      const known = omit(connectors, '_hash');
      const marked = mapValues(known, (connector) => ({ ...connector, connectorHash: _hash }));
      app.cache.set(CACHE_KEY, marked);
      callback(marked);
    };
    app.api.call('read', app.api.buildURL(CACHE_KEY), undefined, { success, error: onError });
  }

  /** Maps the connector's values to the fields of a module. */
  getConnectorModuleFieldMapping(name: string, module: string): Record<string, string> {
    return readCache()[name]?.field_mapping?.beans?.[module] ?? {};
  }

  cleanCache(): void {
    app.cache.cut(CACHE_KEY);
  }

  #evaluate(connectors: Connectors, { name, criteria, success, error }: ConnectorCheck): boolean {
    const connector = connectors[name];
    if (!connector) return false;
    connector._isValid = criteria.every((criterion) => meets(connector, criterion));
    app.cache.set(CACHE_KEY, connectors);
    (connector._isValid ? success : error)?.(connector);
    return connector._isValid;
  }
}

function meets(connector: Connector, criterion: string): boolean {
  const members = criterion === 'test_passed' ? ['testing_enabled', 'test_passed'] : [criterion];
  return members.every((member) => connector[member]);
}

function readCache(): Connectors {
  // `getConnectors` stores the list in this form.
  return (app.cache.get(CACHE_KEY) ?? {}) as Connectors;
}
