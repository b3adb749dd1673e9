/*
 * Turns a nested server answer into two flat lists: records with their tables, and links with the
 * records at their other end. takeApart handles the answer's own link and its top records, and
 * addRecord goes down through the collection fields and calls itself for what they contain. All
 * calls add to the same lists, so a record comes before the ones inside it.
 */
import { omit } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import { membersOf } from '../../../framework/utils/members';
import type { Link } from '../../sql/links';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import type { ServerAnswer } from '../offline-storage';
import { getCollectionFields } from './collection-fields';

type ServerRecord = Attributes & { id: string };

/** A record of an answer, with its table. */
export interface AnsweredRecord {
  table: ModuleTable;
  values: ServerRecord;
  /** The collection fields of which the answer has all records. */
  knownLists: string[];
}

/** The records that an answer gives for one link of one record. */
export interface AnsweredLink {
  link: Link;
  id: string;
  related: Map<string, Attributes>;
  /** The answer has all of them. */
  isComplete: boolean;
}

export interface AnswerParts {
  records: AnsweredRecord[];
  links: AnsweredLink[];
}

/** Splits an answer into its records. Collection fields contain further records, which can contain more. */
export function takeApart(model: OfflineModel, answer: ServerAnswer): AnswerParts {
  const parts: AnswerParts = { records: [], links: [] };
  const { owner, isComplete = false, isWhole } = answer;
  const link = owner && model.link(owner.module, owner.link);
  // If the model has the link, it decides the module, whatever module the answer names.
  const module = link?.relatedModule ?? answer.module;
  const records = answer.records
    .filter(hasId)
    .map((record) => (isWhole ? { ...record, _is_whole: 1 } : record));
  if (owner && link) {
    const related = new Map(records.map((record) => [record.id, record]));
    parts.links.push({ link, id: owner.id, related, isComplete });
  }
  // A single record brings all collection fields that it contains. Otherwise only those asked for
  // count, and none if none were asked for.
  const wanted = records.length === 1 ? undefined : (answer.collectionFields ?? []);
  for (const record of records) addRecord(model, parts, record, { ...answer, module }, wanted);
  return parts;
}

function addRecord(
  model: OfflineModel,
  parts: AnswerParts,
  record: ServerRecord,
  { module, isLaterPage }: Pick<ServerAnswer, 'module' | 'isLaterPage'>,
  wanted?: string[],
): void {
  const table = model.table(String(record._module ?? module));
  if (!table || record.deleted) return;
  const collections = getCollectionFields(model, table.name);
  const knownLists: string[] = [];
  // knownLists is still empty here. The loop below fills the same array.
  parts.records.push({ table, values: omit(record, '_link') as ServerRecord, knownLists });

  for (const { field, links } of collections) {
    const { records, next_offset } = membersOf(record[field.name]);
    if (!Array.isArray(records) || (wanted && !wanted.includes(field.name))) continue;
    // The offset is -1 for the whole field or given by link: { a: -1, b: 20 } makes link a
    // complete but not b, so the field isn't known in full. A later page lacks the earlier records
    // and never counts as complete.
    const isComplete = ({ name }: Link) =>
      !isLaterPage && (next_offset === -1 || membersOf(next_offset)[name] === -1);
    if (links.every(isComplete)) knownLists.push(field.name);
    for (const link of links) {
      const found = records.filter(hasId).filter(({ _link }) => _link === link.name);
      const related = new Map(found.map((other) => [other.id, other]));
      parts.links.push({ link, id: record.id, related, isComplete: isComplete(link) });
      // Contained records are taken with all their collection fields: neither the names asked for
      // nor isLaterPage are passed on.
      for (const other of found) addRecord(model, parts, other, { module: link.relatedModule });
    }
  }
}

function hasId(record: Attributes): record is ServerRecord {
  return typeof record.id === 'string' && record.id !== '';
}
