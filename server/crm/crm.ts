import { createSampleData, users as sampleUsers } from '../data/index.ts';
import type { SampleData, SampleOptions } from '../module-definition.ts';
import { modules, relationships } from '../modules/index.ts';
import { AddressBook } from './address-book.ts';
import { Drives } from './drives.ts';
import { FileStore } from './file-store.ts';
import { Marks } from './marks.ts';
import { OrderedLists } from './ordered-lists.ts';
import { RecordStore } from './record-store.ts';
import { Relations } from './relations.ts';
import { keepRollups } from './rollups.ts';
import { Schema } from './schema.ts';
import { Sessions, type TokenLives } from './sessions.ts';
import { Users } from './users.ts';

export interface CrmOptions extends SampleOptions, TokenLives {
  /** Replaces the built-in records. */
  data?: SampleData;
  /** The key for the map service. */
  mapsKey?: string;
  /** Where users sign in: in the app by name and password, on a page of the server, or at an identity service. */
  signIn?: 'password' | 'page' | 'identity';
}

export interface SentMail {
  id: string;
  subject: unknown;
  recipients: unknown[];
  files: unknown[];
}

/** The state of the server, which the endpoints read and change. */
export class Crm {
  readonly sessions: Sessions;
  readonly mapsKey: string;
  readonly signIn: NonNullable<CrmOptions['signIn']>;
  readonly #options: CrmOptions;

  declare schema: Schema;
  declare lists: OrderedLists;
  declare users: Users;
  declare records: RecordStore;
  declare relations: Relations;
  declare marks: Marks;
  declare addresses: AddressBook;
  declare files: FileStore;
  declare drives: Drives;
  /** The emails that were sent, with their recipients. */
  declare outbox: SentMail[];

  constructor(options: CrmOptions) {
    this.sessions = new Sessions(options);
    this.mapsKey = options.mapsKey ?? '';
    this.signIn = options.signIn ?? 'password';
    this.#options = options;
    this.reset();
  }

  /** Restores the initial data. Users stay signed in. */
  reset(): void {
    this.outbox = [];
    const data = this.#options.data ?? createSampleData(this.#options);
    const people = { Users: sampleUsers, ...data.records };
    this.schema = new Schema(modules, relationships);
    this.lists = new OrderedLists();
    this.users = new Users(sampleUsers);
    this.records = new RecordStore(this.schema, people);
    this.relations = new Relations(this.schema, this.records, data.links);
    keepRollups(this.records);
    this.marks = new Marks(this.schema, this.records, this.users.ids());
    this.addresses = new AddressBook(this.schema, this.records);
    this.files = new FileStore(this.schema, this.records, data.files ?? []);
    const customers = [...this.records.all('Accounts')].slice(0, 3);
    this.drives = new Drives(customers.map(({ name }) => String(name)));
  }
}
