import { pick } from 'lodash-es';
import type { SampleField, Texts } from '../module-definition.ts';
import { type ModuleName, moduleNames } from './module-names.ts';
import { texts } from './texts.ts';

export type Fields = Record<string, SampleField>;

/** Shows a field of another record, whose id is in the field `idName`. */
export function relateField(
  idName: string,
  module: ModuleName,
  label: Texts,
  more: Partial<SampleField> = {},
): SampleField {
  return { type: 'relate', label, module, id_name: idName, rname: 'name', ...more };
}

/** Another record, by id and by name: `account_id` and `account_name` for the stem "account". */
export function relatedRecord(
  stem: string,
  module: ModuleName,
  label: Texts,
  more: Partial<SampleField> = {},
): Fields {
  const idName = `${stem}_id`;
  return {
    [idName]: { type: 'id', label },
    [`${stem}_name`]: relateField(idName, module, label, more),
  };
}

/** Links to the records on the other side of a relationship. */
export function linkField(
  module: ModuleName,
  relationship: string,
  more: Partial<SampleField> = {},
): SampleField {
  return { type: 'link', label: moduleNames[module].plural, module, relationship, source: 'non-db', ...more };
}

const createdBy = texts('Created by', 'Erstellt von');
const changedBy = texts('Changed by', 'Geändert von');
const assignedTo = texts('Assigned to', 'Zuständig');

/** The name of a record, which is shown first and can be searched. */
export function nameField(label: Texts, len = 150): Fields {
  return { name: { type: 'name', label, len, required: true, unified_search: true } };
}

/**
 * The fields of every record: its id, who created and changed it when, and whether the user follows it or marked it.
 */
export const recordFields: Fields = {
  id: { type: 'id', label: texts('ID'), readonly: true },
  date_entered: { type: 'datetime', label: texts('Created', 'Erstellt'), readonly: true },
  date_modified: { type: 'datetime', label: texts('Last changed', 'Geändert am'), readonly: true },
  created_by: { type: 'id', label: createdBy, readonly: true },
  created_by_name: relateField('created_by', 'Users', createdBy, { rname: 'full_name', readonly: true }),
  modified_user_id: { type: 'id', label: changedBy, readonly: true },
  modified_by_name: relateField('modified_user_id', 'Users', changedBy, {
    rname: 'full_name',
    readonly: true,
  }),
  my_favorite: { type: 'bool', label: texts('Favorite', 'Favorit'), source: 'non-db' },
  following: { type: 'bool', label: texts('Following', 'Folge ich'), source: 'non-db' },
};

/** The subset of these fields for records that are only parts of others, or are only selected from a list. */
export const partFields: Fields = pick(recordFields, ['id', 'date_entered', 'date_modified']);

/** The assigned user, the teams that may see the record, its tags, and the fields that a process has locked. */
export const ownershipFields: Fields = {
  ...relatedRecord('assigned_user', 'Users', assignedTo, { rname: 'full_name' }),
  team_name: { type: 'teamset', label: moduleNames.Teams.plural, module: 'Teams' },
  tag: { type: 'tag', label: moduleNames.Tags.plural, module: 'Tags' },
  locked_fields: {
    type: 'locked_fields',
    label: texts('Locked fields', 'Gesperrte Felder'),
    readonly: true,
    source: 'non-db',
  },
};

export const descriptionField: Fields = {
  description: { type: 'text', label: texts('Description', 'Beschreibung') },
};

/** What the server says about a file. A copy of the record has no file yet. */
const ofFile = { readonly: true, duplicate_on_record_copy: 'no' };

/** A file, and the fields that describe it. */
export const fileFields: Fields = {
  filename: { type: 'file', label: texts('File', 'Datei') },
  file_mime_type: { type: 'varchar', label: texts('File type', 'Dateityp'), len: 100, ...ofFile },
  file_size: { type: 'int', label: texts('File size', 'Dateigröße'), ...ofFile },
};

const emailLabel = texts('Email', 'E-Mail');

/** The email addresses of a person or a company: the whole list, and the first one for lists and filters. */
export const emailFields: Fields = {
  email: { type: 'email', label: emailLabel },
  email1: { type: 'varchar', label: emailLabel, source: 'non-db', len: 255 },
};

/** A postal address, which clients show and edit as a whole. */
export function addressFields(group: string): Fields {
  const line = (label: Texts, len: number): SampleField => ({ type: 'varchar', label, len, group });
  return {
    [`${group}_street`]: { ...line(texts('Street', 'Straße'), 150), type: 'text' },
    [`${group}_postalcode`]: line(texts('Postal code', 'Postleitzahl'), 20),
    [`${group}_city`]: line(texts('City', 'Ort'), 100),
    [`${group}_state`]: line(texts('Region'), 100),
    [`${group}_country`]: { type: 'enum', label: texts('Country', 'Land'), options: 'country_dom', group },
  };
}

/** The field names of an address, in the usual order for writing it. */
export function addressFieldNames(group: string): string[] {
  return Object.keys(addressFields(group));
}

/** The currency of a record's amounts, and its exchange rate at the time. */
export const currencyFields: Fields = {
  currency_id: { type: 'currency_id', label: texts('Currency', 'Währung'), default: '-99' },
  base_rate: { type: 'decimal', label: texts('Exchange rate', 'Wechselkurs'), readonly: true, precision: 6 },
};

export function currencyField(label: Texts, more: Partial<SampleField> = {}): SampleField {
  return { type: 'currency', label, related_fields: ['currency_id', 'base_rate'], ...more };
}

/** Comments by colleagues on a record, oldest first. The relationship's name begins with `prefix`. */
export function commentFields(prefix: string): Fields {
  const label = texts('Comments', 'Kommentare');
  return {
    commentlog: {
      type: 'collection',
      label,
      module: 'CommentLog',
      links: ['commentlog_link'],
      source: 'non-db',
    },
    commentlog_link: linkField('CommentLog', `${prefix}_comments`),
  };
}
