/*
 * Fills the device's storage with invented records and with links between them. The constructor
 * works out which modules are kept on the device and which relationships join two of them, and the
 * later steps rely on those lists. A field takes its value from the module's own settings, then
 * from lists of realistic values, then by its name and finally by its type. Links are made from
 * records that are read back from the storage, so the records have to be generated first.
 */
import { chunk, uniq, without } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldDefinition, Relationship } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { generateUUID, getTimestamp } from '../../framework/utils';
import type { OfflineStorage } from '../storage/offline-storage';
import { makePhoneNumber, pickPersonName, pickValue } from './fake-values';

/**
 * Gets the position of the record within its module, from 0. In `custom`, a result of null or
 * undefined means that the usual value is used instead.
 */
type Make = (index: number) => unknown;

interface ModuleSettings {
  /** The default number of records. */
  amount?: number;
  /** Fields to fill in addition to those that every record has. */
  fields: string[];
  /** Values that differ from the defaults for such fields. */
  custom?: Record<string, Make>;
}

/**
 * The number of records in one call of `saveRecords`: 12,000 records are saved as 5000, 5000 and
 * 2000.
 */
const BATCH = 5000;
const DEFAULT_AMOUNT = 10;
/** Milliseconds between two large batches, so that the app can do other work. */
const REST = 1000;

/**
 * The id is made once, when this module loads. The first record of Users gets it, and so do the
 * fields for assigned and modifying users, so that they point to an existing record.
 */
const user = { id: generateUUID(), name: 'Ada' };

/**
 * Names that are tried for every module. `createRecord` skips those that a module doesn't define.
 */
const EVERYWHERE = [
  ...['last_name', 'first_name', 'my_favorite', 'following', 'assigned_user_id', 'assigned_user_name'],
  ...['modified_user_name', 'modified_user_id', 'id', 'name', 'date_modified', 'date_entered'],
];

/**
 * The results, such as `billing_address_city`, have the endings by which `pickValue` finds its
 * lists.
 */
const address = (kind: string) =>
  ['street', 'city', 'state', 'postalcode', 'country'].map((part) => `${kind}_address_${part}`);

/** The current hour with the given minute. */
const atMinute = (minute: number) => getTimestamp(new Date().setMinutes(minute, 0, 0));

/**
 * Modules without an entry get records too, with the common fields, the required ones and the
 * enums.
 */
const MODULES: Record<string, ModuleSettings> = {
  Accounts: {
    fields: [
      ...['phone_fax', 'phone_office', 'phone_alternate', 'website', 'parent_name', 'email', 'email1'],
      ...[...address('billing'), ...address('shipping')],
    ],
    custom: { name: pickPersonName },
  },
  Contacts: {
    fields: [
      ...['salutation', 'full_name', 'title', 'phone_home', 'phone_mobile', 'phone_work', 'phone_other'],
      ...['phone_fax', 'assistant', 'assistant_phone', 'picture', 'account_name', 'account_id', 'team_name'],
      ...['email', 'email1', ...address('primary'), ...address('alt')],
    ],
  },
  Users: {
    amount: 1,
    fields: [],
    custom: {
      // Only index 0 gets the shared id. With three users, the second and third get random ones.
      id: (index) => (index ? generateUUID() : user.id),
      name: (index) => (index ? 'Bela' : user.name),
    },
  },
  Meetings: {
    fields: ['description', 'status'],
    custom: {
      // These four values belong together: at 14:47, the meeting lasts from 14:00 to 14:30, which
      // is 0 hours and 30 minutes.
      date_start: () => atMinute(0),
      date_end: () => atMinute(30),
      duration_hours: () => 0,
      duration_minutes: () => 30,
      reminder_time: () => -1,
    },
  },
  Teams: {
    amount: 1,
    fields: [],
    custom: {
      // The same id as in `team_list` and `teamset` below, so that the teams of the records exist.
      id: (index) => (index ? generateUUID() : 'Default_team'),
      name: (index) => (index ? `team_${index}` : 'Default_team'),
    },
  },
};

/**
 * Asked before the types, so an entry here wins over the one for the field's type.
 */
const BY_NAME: Record<string, Make> = {
  title: () => '',
  salutation: () => '',
  assigned_user_id: () => user.id,
  modified_user_id: () => user.id,
  assigned_user_name: () => user.name,
  modified_user_name: () => user.name,
};

/**
 * `getTimestamp` accepts a time in milliseconds. Used directly as a `Make`, it would take the
 * record's index for one.
 */
const now = () => getTimestamp();

/**
 * The last choice, by field type. Lists and objects are created anew for each call, so that
 * records don't share them.
 */
const BY_TYPE: Record<string, Make> = {
  id: generateUUID,
  date: now,
  datetime: now,
  datetimecombo: now,
  email: (index) => [{ email_address: `email_${index}@example.com`, primary_address: true }],
  team_list: () => [{ id: 'Default_team', name: 'Default_team', primary: true, selected: true }],
  teamset: () => [{ id: 'Default_team', name: 'Default_team', primary: true, selected: true }],
  tag: () => [],
  metadata: () => ({}),
  json: () => ({}),
  phone: makePhoneNumber,
  assigned_user_name: () => user.name,
  username: () => user.name,
  url: () => 'http://localhost/',
  ...Object.fromEntries(
    ['relate', 'link', 'parent', 'parent_type', 'radioenum', 'image', 'file'].map((type) => [type, () => '']),
  ),
  ...Object.fromEntries(
    ['bool', 'boolean', 'int', 'ulong', 'currency', 'decimal'].map((type) => [type, () => 1]),
  ),
};

/** Two modules whose records can be linked. */
export interface FakeRelationship {
  /**
   * `generateAllRelations` compares this with the relationships behind the subpanels.
   */
  name: string;
  parentModule: string;
  childModule: string;
  /** The parent's link to its children. */
  link: string;
  /** A child can have several parents. */
  isShared: boolean;
}

/** Fills the device with invented records, to test offline mode with large amounts of data. */
export class FakeDataGenerator {
  readonly #storage: OfflineStorage;
  readonly availableModules: string[];
  readonly availableRelationships: FakeRelationship[];
  /** Fields with the ids of related records. They stay empty, because links are created separately. */
  readonly #relationshipColumns: Set<string>;

  constructor(storage: OfflineStorage) {
    this.#storage = storage;
    // Has to be set before the relationships are filtered, because `#isAvailable` reads it.
    this.availableModules = Object.keys(app.metadata.getModules()).filter((module) =>
      storage.records.isKept(module),
    );
    const { relationships = {} } = app.metadata.get();
    const known = Object.values(relationships).filter(
      ({ lhs_module, rhs_module }) => this.#isAvailable(lhs_module) && this.#isAvailable(rhs_module),
    );
    // A missing key counts as `id`, and `id` is taken out again. Otherwise `#createValue` would
    // treat the id of each record as such a column.
    this.#relationshipColumns = new Set(
      without(
        known.map(({ rhs_key = 'id' }) => rhs_key),
        'id',
      ),
    );
    // A relationship without a link field on the parent's side yields an empty list and so drops
    // out.
    this.availableRelationships = known.filter((each) => !isAssignment(each)).flatMap(toFakeRelationship);
  }

  #isAvailable(module: string): boolean {
    return this.availableModules.includes(module);
  }

  // Records

  /** Creates records of the given modules, or of all. */
  async generateRecords(amounts: Record<string, number | undefined> = {}, common?: number): Promise<void> {
    const modules = Object.keys(amounts).length ? Object.keys(amounts) : this.availableModules;
    for (const module of modules) {
      // An amount of 0 is respected. The module's own amount goes before the common one: with
      // `common` 500, Users and Teams still get one record each.
      const amount = amounts[module] ?? MODULES[module]?.amount ?? common ?? DEFAULT_AMOUNT;
      await this.#generateRecordsOf(module, amount);
    }
    await this.#storage.space.analyze();
  }

  async #generateRecordsOf(module: string, amount: number): Promise<void> {
    // The index runs on across batches, so the second one starts at 5000 and the first record's
    // special values aren't repeated.
    const batches = chunk(
      Array.from({ length: amount }, (_, index) => index),
      BATCH,
    );
    for (const batch of batches) {
      // Created only when the batch is due, so that at most one batch of complete records is built
      // at a time.
      const records = batch.map((index) => this.createRecord(module, index));
      await this.#storage.copies.saveRecords({ module, records });
      if (batches.length > 1) await new Promise((resolve) => setTimeout(resolve, REST));
    }
  }

  /**
   * Only builds the record; saving is up to the caller. A module without field definitions gives
   * just `_module`.
   */
  createRecord(module: string, index: number): Attributes {
    const { fields: definitions = {} } = app.metadata.getModule(module) ?? {};
    const { fields = [], custom = {} } = MODULES[module] ?? {};
    const needed = Object.values(definitions).filter(({ required, type }) => required || type === 'enum');
    // Several sources can name the same field, and it should get one value only.
    const names = uniq([...Object.keys(custom), ...EVERYWHERE, ...fields, ...needed.map(({ name }) => name)]);
    const record: Attributes = { _module: module };
    for (const name of names) {
      const field = definitions[name];
      // With `??`, a custom 0 such as `duration_hours` is kept.
      if (field) record[name] = custom[name]?.(index) ?? this.#createValue(field, module, index);
    }
    const { first_name: first, last_name: last } = record;
    // Replaces any name chosen above, so that it agrees with the two parts.
    if (first && last) Object.assign(record, { full_name: `${first} ${last}`, name: `${first} ${last}` });
    return record;
  }

  #createValue({ name, type = '', options }: FieldDefinition, module: string, index: number): unknown {
    const picked = pickValue(name);
    if (picked) return picked;
    // Comes before the check for relationship columns, which can include `assigned_user_id`: that
    // field needs the user's id.
    if (BY_NAME[name]) return BY_NAME[name](index);
    // For example `Meetings_7` for the eighth meeting.
    if (name === 'name') return `${module}_${index}`;
    if (this.#relationshipColumns.has(name)) return '';
    if (type === 'enum' || type === 'multienum') {
      // The first key of the field's options, and thus the same for all records. A `multienum`
      // gets a single key as well.
      return Object.keys(app.lang.getAppListStrings(String(options)))[0] ?? '';
    }
    return BY_TYPE[type] ? BY_TYPE[type](index) : String(Date.now());
  }

  // Links

  /** Creates links between modules that show each other's records. */
  async generateAllRelations(amounts?: { parentAmount?: number; childAmount?: number }): Promise<void> {
    // The relationships behind the subpanels of all detail views. Links without a field definition
    // give undefined, which matches no name.
    const shown = this.availableModules.flatMap((module) =>
      (app.contextMetaManager.getContextMeta('detail', module)?.subpanels ?? []).map(
        ({ context }) => app.metadata.getField({ module, name: context.link })?.relationship,
      ),
    );
    const wanted = this.availableRelationships.filter(({ name }) => shown.includes(name));
    for (const relationship of wanted) await this.generateRelationship(relationship, amounts);
    await this.#storage.space.analyze();
  }

  /** Gives each parent the wanted number of children, as far as there are enough. The links wait to be sent. */
  async generateRelationship(
    { parentModule, childModule, link, isShared }: FakeRelationship,
    { parentAmount = -1, childAmount = 1 }: { parentAmount?: number; childAmount?: number } = {},
  ): Promise<void> {
    // Starts with the records changed last, which favours those just generated.
    const read = (module: string, max_num: number) =>
      this.#storage.records.list(module, { order_by: 'date_modified:desc', max_num });
    const parents = await read(parentModule, parentAmount);
    const children = await read(childModule, parents.length * childAmount);
    // Drops an incomplete last group: 7 children in groups of 3 make two groups, and one child is
    // left over.
    const groups = chunk(children, childAmount).filter((group) => group.length === childAmount);
    for (const [index, parent] of parents.entries()) {
      // With those 7 children, the third parent has no group of its own. If children can be
      // shared, it gets the first three again, otherwise none.
      const group = groups[index] ?? (isShared ? children.slice(0, childAmount) : []);
      for (const child of group) {
        await this.#storage.changes.link({ module: parentModule, id: parent.id, link }, child.id);
      }
    }
  }
}

/** Every record is assigned to the user who created it, so these relationships need no links. */
function isAssignment({ lhs_module, rhs_key }: Relationship): boolean {
  return lhs_module === 'Users' && rhs_key === 'assigned_user_id';
}

function toFakeRelationship({
  name,
  lhs_module,
  rhs_module,
  relationship_type,
}: Relationship): FakeRelationship[] {
  const fields = Object.values(app.metadata.getModule(lhs_module, 'fields') ?? {});
  // The link is looked up on the left side, because `generateRelationship` creates links from the
  // parent.
  const link = fields.find((field) => field.type === 'link' && field.relationship === name);
  const isShared = relationship_type === 'many-to-many';
  return link ? [{ name, parentModule: lhs_module, childModule: rhs_module, link: link.name, isShared }] : [];
}
