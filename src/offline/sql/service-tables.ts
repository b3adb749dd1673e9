import { DEFAULT_TEXT_COLUMN_TYPE as TEXT } from './column-types';

/**
 * The wanted definition of a table: its columns with their declarations, a primary key over several columns, its
 * indexes.
 */
export interface TableDeclaration {
  name: string;
  columns: [name: string, declaration: string][];
  key?: string[];
  indexes?: { name: string; columns: string[]; collation?: string; expressions?: string[] }[];
}

const KEY = `${TEXT} PRIMARY KEY`;

/** Tables for everything that the device stores besides the records themselves. */
export const serviceTables = {
  /** The changes that wait to be sent. See `log-row.ts`. */
  log: {
    name: '_tx_log',
    columns: [
      ['_tx_uid', KEY],
      ['_tx_action', 'INTEGER'],
      ['_tx_ts', TEXT],
      ['_tx_bean_id', TEXT],
      ['_tx_bean_module', TEXT],
      ['_tx_related_id', TEXT],
      ['_tx_related_module', TEXT],
      ['_tx_updated_fields', TEXT],
      ['_tx_link', TEXT],
      ['_tx_error', TEXT],
      ['_tx_error_count', 'INTEGER DEFAULT 0'],
      ['_tx_error_message', TEXT],
      ['_tx_error_code', TEXT],
      ['_tx_sent', TEXT],
    ],
    indexes: [{ name: '_tx_log_bean_id_IDX', columns: ['_tx_bean_id'], collation: 'COLLATE NOCASE' }],
  },
  /** When the user last looked at a record. */
  viewDates: {
    name: '_view_dates',
    columns: [
      ['bean_id', KEY],
      ['bean_module', TEXT],
      ['date_last_viewed', TEXT],
    ],
  },
  /** Records that the pull has to read again or remove. */
  marks: {
    name: '_to_be_synced',
    columns: [
      ['bean_id', KEY],
      ['bean_module', TEXT],
      ['action', TEXT],
    ],
  },
  /** How far records were exchanged with the server, and folded. See `progress-statements.ts`. */
  progress: {
    name: '_progress',
    columns: [
      ['part', KEY],
      ['value', TEXT],
    ],
  },
  /** Files that wait on the device to be sent. */
  files: {
    name: '_files_storage',
    columns: [
      ['id', 'text PRIMARY KEY'],
      ['module', 'TEXT'],
      ['record_id', 'TEXT'],
      ['field', 'TEXT'],
      ['file_name', 'TEXT'],
      ['extra_data', 'TEXT'],
      ['fs_entry', 'TEXT'],
      ['date_modified', 'TEXT'],
    ],
  },
  /** The user, server and metadata that the tables were made for, as JSON in a single row. */
  snapshot: { name: '_snapshot', columns: [['value', 'TEXT']] },
} satisfies Record<string, TableDeclaration>;
