import type { SampleField, Texts } from '../module-definition.ts';
import { texts } from './texts.ts';

type Fields = Record<string, SampleField>;

/** What every record has: its id and who touched it when. */
export const recordFields: Fields = {
  id: { type: 'id', label: texts('ID'), readonly: true },
  date_entered: { type: 'datetimecombo', label: texts('Created on', 'Erstellt am'), readonly: true },
  date_modified: { type: 'datetimecombo', label: texts('Last changed', 'Zuletzt geändert'), readonly: true },
  created_by: { type: 'id', label: texts('Created by (ID)', 'Erstellt von (ID)'), readonly: true },
  created_by_name: {
    ...relateField(texts('Created by', 'Erstellt von'), 'Users', 'created_by', { rname: 'full_name' }),
    readonly: true,
  },
  modified_user_id: { type: 'id', label: texts('Changed by (ID)', 'Geändert von (ID)'), readonly: true },
  modified_by_name: {
    ...relateField(texts('Changed by', 'Geändert von'), 'Users', 'modified_user_id', { rname: 'full_name' }),
    readonly: true,
  },
  my_favorite: { type: 'bool', label: texts('Favourite', 'Favorit'), source: 'non-db' },
  following: { type: 'bool', label: texts('Following', 'Folge ich'), source: 'non-db' },
};

/** Who looks after a record, which teams may see it, and the tags it carries. */
export const ownershipFields: Fields = {
  assigned_user_id: { type: 'id', label: texts('Assigned to (ID)', 'Zuständig (ID)') },
  assigned_user_name: relateField(texts('Assigned to', 'Zuständig'), 'Users', 'assigned_user_id', {
    rname: 'full_name',
  }),
  team_name: {
    type: 'relate',
    custom_type: 'teamset',
    label: texts('Teams'),
    module: 'Teams',
    required: true,
  },
  tag: { type: 'tag', label: texts('Tags', 'Schlagwörter') },
};

export const descriptionField: Fields = {
  description: { type: 'text', label: texts('Description', 'Beschreibung') },
};

/** The addresses of a person or a company: the whole list, and the first one for lists and filters. */
export const emailFields: Fields = {
  email: { type: 'email', label: texts('Email', 'E-Mail') },
  email1: { type: 'varchar', label: texts('Email', 'E-Mail'), source: 'non-db', len: 255 },
};

/** The fields of one postal address, which the client shows as one. */
export function addressFields(group: string): Fields {
  const field = (label: Texts, len: number): SampleField => ({ type: 'varchar', label, len, group });
  return {
    [`${group}_street`]: { ...field(texts('Street', 'Straße'), 150), type: 'text' },
    [`${group}_postalcode`]: field(texts('Postal code', 'Postleitzahl'), 20),
    [`${group}_city`]: field(texts('City', 'Ort'), 100),
    [`${group}_state`]: field(texts('Region'), 100),
    [`${group}_country`]: field(texts('Country', 'Land'), 100),
  };
}

/** Shows a field of another record, whose id is kept in `idName`. */
export function relateField(
  label: Texts,
  module: string,
  idName: string,
  more: Partial<SampleField> = {},
): SampleField {
  return { type: 'relate', label, module, id_name: idName, rname: 'name', ...more };
}

/** Leads to the related records on the other side of a relationship. */
export function linkField(label: Texts, module: string, relationship: string): SampleField {
  return { type: 'link', label, module, relationship, source: 'non-db' };
}
