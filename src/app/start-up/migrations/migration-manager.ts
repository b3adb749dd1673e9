import { app } from '../../../framework/app';
import { versionCompare } from '../../../framework/utils';
import { logError } from '../../logger';

declare module '../../../framework/app' {
  interface Services {
    migrationManager: MigrationManager;
  }
}

/** Converts data stored by an older version of the app. */
export interface Migration {
  /** First version of the app that needs the migration. */
  START_VERSION: string;
  NAME: string;
  start(): Promise<void>;
}

const STORED_VERSION = { store: 'settings', name: 'app-version' } as const;

/** Runs each migration once, at the first sync after an update of the app. */
export class MigrationManager {
  readonly #migrations: Migration[];

  constructor(migrations: Migration[] = []) {
    this.#migrations = [...migrations];
  }

  /** Runs all due migrations. A failed one is logged and not repeated. */
  async start(): Promise<void> {
    const version = app.config.appVersion;
    const storedVersion = app.settingsStore.getSetting(STORED_VERSION);
    if (!this.#migrations.length || (storedVersion && versionCompare(storedVersion, version, '=='))) return;
    for (const migration of this.#getDue(storedVersion || '1', version)) {
      await migration.start().catch((error) => logError(`error in ${migration.NAME} migration`, error));
    }
    app.settingsStore.setSetting({ ...STORED_VERSION, value: version });
  }

  #getDue(from: string, to: string): Migration[] {
    return this.#migrations
      .filter(
        ({ START_VERSION }) =>
          versionCompare(START_VERSION, from, '>') && versionCompare(START_VERSION, to, '<='),
      )
      .sort((a, b) => versionCompare(a.START_VERSION, b.START_VERSION));
  }

  // For extensions

  register(migration: Migration): void {
    this.#migrations.push(migration);
  }
}
