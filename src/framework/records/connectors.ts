import { mapValues, omit } from 'lodash-es';
import { app } from '../app';

declare module '../app' {
  interface Services {
    connectorsManager: ConnectorsManager;
  }
}

/** An outside service that the server is set up to call. */
export interface Connector {
  testing_enabled?: boolean;
  test_passed?: boolean;
  field_mapping?: { beans?: Record<string, Record<string, string>> };
  /** Tells this answer of the server from others. */
  connectorHash?: string;
  /** Whether it met the criteria of the last check. */
  _isValid?: boolean;
  [member: string]: unknown;
}

type Connectors = Record<string, Connector>;

export interface ConnectorCheck {
  name: string;
  /** Members that the connector must have set; "test_passed" also asks that it was tested at all. */
  criteria: string[];
  success?: (connector: Connector) => void;
  error?: (connector?: Connector) => void;
}

const CACHE_KEY = 'connectors';

/** Knows the server's connectors and tells whether one can be used. */
export class ConnectorsManager {
  /**
   * Answers from the cached list. When the connector is missing there, or can't be used, the server is asked
   * again, and a second answer follows.
   */
  checkConnector(check: ConnectorCheck): void {
    if (this.#evaluate(readCache(), check)) return;
    this.getConnectors(
      (connectors) => {
        if (connectors[check.name]) this.#evaluate(connectors, check);
        else check.error?.();
      },
      () => check.error?.(),
    );
  }

  /** Reads the list from the server and keeps it. */
  getConnectors(callback: (connectors: Connectors) => void, onError?: () => void): void {
    const success = ({ connectors, _hash }: { connectors?: Connectors; _hash?: string } = {}) => {
      const known = omit(connectors, '_hash');
      const marked = mapValues(known, (connector) => ({ ...connector, connectorHash: _hash }));
      app.cache.set(CACHE_KEY, marked);
      callback(marked);
    };
    app.api.call('read', app.api.buildURL(CACHE_KEY), undefined, { success, error: onError });
  }

  /** Which field of a module stands for which value of the connector. */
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
  // Written above.
  return (app.cache.get(CACHE_KEY) ?? {}) as Connectors;
}
