import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { SqlStatement } from '../../plugins/platform-calls';

/** A failure of the storage on the device, with a text for the user. */
export class OfflineError extends Error {
  static readonly OfflineDisabledError = new OfflineError(
    'offline_disabled',
    'Offline Mode is disabled',
    'Offline is not initialized',
  );
  static readonly OutOfSpaceError = new OfflineError(
    'out_of_space',
    'Out of space',
    'ERR_OFFLINE_OUT_OF_SPACE',
  );
  static readonly StorageUnavailableError = new OfflineError(
    'storage_unavailable',
    'Failed to open db',
    'ERR_OFFLINE_STORAGE_UNAVAILABLE',
  );
  /** The file of the records is damaged, so the user has to give it up. */
  static readonly DamagedError = new OfflineError('damaged', 'The database is damaged');
  static readonly EncryptionFailedError = new OfflineError(
    'encryption_failed',
    'Failed to encrypt local storage.',
    'ERR_OFFLINE_ENCRYPTION_FAILED',
  );
  static readonly FileNotStoredError = new OfflineError(
    'file_not_stored',
    'Failed to store a file',
    'ERR_OFFLINE_FILE_NOT_STORED',
  );
  /** The file exists, so a later attempt can succeed. */
  static readonly FileUnreadableError = new OfflineError('file_unreadable', 'Failed to read a file');
  static readonly UnsentChangesError = new OfflineError('unsent_changes', 'Changes wait to be sent');
  static readonly UnknownError = new OfflineError('unknown', 'Unknown error');

  readonly code: string;
  /** Key of a text for the user, or the text itself. */
  readonly label?: string;
  /** The original error. */
  readonly err?: unknown;
  /** The statements that failed; without their values outside of development. */
  readonly sqlInfo?: Partial<SqlStatement>[];

  constructor(code: string | number, message: string, label?: string, err?: unknown, sql?: SqlStatement[]) {
    super(message);
    this.code = String(code);
    this.label = label;
    this.err = err;
    this.sqlInfo = app.config?.env === 'dev' ? sql : sql?.map(({ sql: text }) => ({ sql: text }));
  }

  localizedMessage(): string {
    try {
      return app.lang.get(this.label ?? 'ERR_OFFLINE');
    } catch (error) {
      logError('Failed to localize offline error. ', error);
      return 'Offline Error';
    }
  }

  override toString(): string {
    let text = `${this.localizedMessage()}: (${this.code}) ${this.message}`;
    if (this.err) text += `\nOriginal error: ${describe(this.err)}`;
    if (this.sqlInfo) text += `. All SQL in transaction: ${JSON.stringify(this.sqlInfo)}`;
    return text;
  }
}

function describe(error: unknown): string {
  try {
    return JSON.stringify(error) ?? String(error);
  } catch {
    return String(error);
  }
}
