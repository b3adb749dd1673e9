import type { SampleData, SampleRelationship } from '../module-definition.ts';
import { isEmpty } from './field-kinds.ts';
import { PairTable } from './pair-table.ts';
import type { RecordStore, StoredRecord } from './record-store.ts';
import type { Link, Schema } from './schema.ts';

/**
 * The relationships between records. Those with a join table are stored as pairs, all others in a field of the
 * right-hand record. The only or main partner of a record (the account of a contact) is also stored in the record's id
 * field, so that lists don't have to search the pairs.
 */
export class Relations {
  readonly #schema: Schema;
  readonly #records: RecordStore;
  readonly #tables = new Map<string, PairTable>();

  constructor(schema: Schema, records: RecordStore, pairs: SampleData['links']) {
    this.#schema = schema;
    this.#records = records;
    for (const relationship of schema.relationships) {
      const { name, join_table } = relationship;
      if (!join_table) continue;
      const table = new PairTable(schema.isMutual(relationship));
      for (const [left, right] of pairs[name] ?? []) table.add(left, right);
      this.#tables.set(name, table);
    }
    for (const { name, links } of schema.modules.values()) {
      for (const link of links.values()) this.#alignIdFields(name, link);
    }
  }

  /** The records behind a link, without deleted ones. */
  related(record: StoredRecord, link: Link): StoredRecord[] {
    const { relationship, side, relatedModule } = link;
    const table = this.#tables.get(relationship.name);
    if (table) {
      const ids = table.partners(side, record.id);
      return ids.flatMap((id) => this.#records.find(relatedModule, id) ?? []);
    }
    if (side === 'rhs') {
      const owner = this.#records.find(relatedModule, record[rightKey(relationship)]);
      return owner && hasRole(record, relationship) ? [owner] : [];
    }
    const key = rightKey(relationship);
    const candidates = [...this.#records.all(relatedModule)];
    return candidates.filter((other) => other[key] === record.id && hasRole(other, relationship));
  }

  connect(record: StoredRecord, link: Link, other: StoredRecord): void {
    const { relationship, side } = link;
    const [left, right] = side === 'lhs' ? [record, other] : [other, record];
    const table = this.#tables.get(relationship.name);
    if (table) {
      const back = this.#schema.opposite(link);
      this.#makeRoom(record, link, other);
      if (back) this.#makeRoom(other, back, record);
      table.add(left.id, right.id);
      showPartner(record, link, other.id);
      showPartner(other, back, record.id);
      this.#records.touch(left);
    } else {
      right[rightKey(relationship)] = left.id;
      const { relationship_role_column: column, relationship_role_column_value: role } = relationship;
      if (column) right[column] = role;
    }
    this.#records.touch(right);
  }

  disconnect(record: StoredRecord, link: Link, other: StoredRecord): void {
    const { relationship, side } = link;
    const [left, right] = side === 'lhs' ? [record, other] : [other, record];
    const table = this.#tables.get(relationship.name);
    if (table) {
      table.delete(left.id, right.id);
      this.#dropMain(record, link, other.id);
      this.#dropMain(other, this.#schema.opposite(link), record.id);
      this.#records.touch(left);
    } else if (right[rightKey(relationship)] === left.id) {
      right[rightKey(relationship)] = '';
    }
    this.#records.touch(right);
  }

  /** Replaces the main partner of a record, for example when a contact moves to another account. */
  setMain(record: StoredRecord, link: Link, id: string): void {
    const previous = this.#records.find(link.relatedModule, record[link.idField ?? '']);
    if (previous && previous.id !== id) this.disconnect(record, link, previous);
    if (link.idField) record[link.idField] = id;
    const other = this.#records.find(link.relatedModule, id);
    if (other) this.connect(record, link, other);
  }

  /** A record that can have only one partner loses the former one. */
  #makeRoom(record: StoredRecord, link: Link, partner: StoredRecord): void {
    if (!hasOnePartner(link)) return;
    const former = this.related(record, link).filter(({ id }) => id !== partner.id);
    for (const other of former) this.disconnect(record, link, other);
  }

  /** When the main partner is removed, the next partner becomes the main one. */
  #dropMain(record: StoredRecord, link: Link | undefined, partner: string): void {
    if (!link?.idField || record[link.idField] !== partner) return;
    record[link.idField] = this.related(record, link)[0]?.id ?? '';
  }

  /** Makes the id fields and pairs of the initial data consistent, if it only contains one of them. */
  #alignIdFields(module: string, link: Link): void {
    const table = this.#tables.get(link.relationship.name);
    if (!table || !link.idField) return;
    for (const record of this.#records.all(module)) {
      const id = record[link.idField];
      if (isEmpty(id)) record[link.idField] = table.partners(link.side, record.id)[0] ?? '';
      else if (link.side === 'lhs') table.add(record.id, String(id));
      else table.add(String(id), record.id);
    }
  }
}

function hasOnePartner({ relationship: { relationship_type: type }, side }: Link): boolean {
  return type === 'one-to-one' || (type === 'one-to-many' && side === 'rhs');
}

/** The first partner is the main one. If the relationship marks a main partner, the newest is. */
function showPartner(record: StoredRecord, link: Link | undefined, id: string): void {
  if (!link?.idField) return;
  const isMarked = link.relationship.primary_flag_side === link.side;
  if (isMarked || isEmpty(record[link.idField])) record[link.idField] = id;
}

/** The field of the right-hand records that holds the id of the left-hand one. */
function rightKey(relationship: SampleRelationship): string {
  return relationship.rhs_key ?? '';
}

/** Notes, calls and the like can belong to records of several modules. The record says which module it is. */
function hasRole(record: StoredRecord, relationship: SampleRelationship): boolean {
  const { relationship_role_column: column, relationship_role_column_value: role } = relationship;
  return !column || record[column] === role;
}
