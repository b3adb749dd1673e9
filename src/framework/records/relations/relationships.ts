import { app } from '../../app';
import { formatNameLocale } from '../../utils/names';
import { isKnown } from '../known-values';
import { listOpen, readPopulateList, splitIntoParts } from '../populate-list';
import type { TarvoBean } from '../tarvo-bean';
import { getRelationship } from './module-links';

/** The first link of a module to another one. */
export function getRelationshipLink(module: string, otherModule: string): string | null {
  const fields = Object.values(app.metadata.getModule(module, 'fields') ?? {});
  const link = fields.find((field) => {
    const relationship = field.type === 'link' && getRelationship(module, field.name);
    return relationship && [relationship.lhs_module, relationship.rhs_module].includes(otherModule);
  });
  return link?.name ?? null;
}

/** Creates a record at the other end of a link, and fills it with values of the parent. */
export function createLinkedModel(parent: TarvoBean, link: string): TarvoBean {
  const { id, module } = parent;
  if (!id) return app.data.createBean(app.data.getRelatedModule(module, link) || undefined);
  const record = app.data.createRelatedBean(parent, null, link);
  takeOver(record, parent, app.metadata.getField({ module, name: link })?.populate_list);
  for (const field of app.data.getRelateFields(module, link)) {
    const value = parent.get(field.rname ?? '');
    record.set({
      [field.name]: value || getFullName(parent, field.rname),
      ...(field.id_name && { [field.id_name]: id }),
      ...(field.link && { [field.link]: parent.toJSON() }),
    });
    remember(record, { [field.name]: value, ...(field.id_name && { [field.id_name]: id }) });
    takeOver(record, parent, field.populate_list);
  }
  populateParentFields(record, parent);
  return record;
}

/** If the server hasn't sent a person's full name, it's composed of its parts. */
function getFullName(parent: TarvoBean, field = ''): unknown {
  if (parent.getFieldDefinition(field)?.type !== 'fullname') return parent.get(field);
  return parent.get('full_name') || formatNameLocale(parent.attributes);
}

/** Copies values from the parent's fields. */
function takeOver(record: TarvoBean, parent: TarvoBean, populateList: unknown): void {
  const parts = splitIntoParts(record, readPopulateList(populateList));
  const known = parts.filter((part) => part.every(([source]) => isKnown(parent, source)));
  for (const [source, targets] of listOpen(record, known.flat())) {
    if (!(source in parent.attributes)) continue;
    const values = Object.fromEntries(targets.map((target) => [target, parent.get(source)]));
    record.set(values);
    remember(record, values);
  }
}

function remember(record: TarvoBean, values: object): void {
  record.relatedAttributes = { ...record.relatedAttributes, ...values };
}

/** Fills the fields that can refer to records of several modules. */
export function populateParentFields(record: TarvoBean, parent: TarvoBean): void {
  const module = String(parent.module ?? parent.get('module') ?? parent.get('_module'));
  for (const field of record.fieldsOfType('parent')) {
    const { name, options, type_name = '', id_name = '' } = field;
    if (typeof options !== 'string' || !(module in app.lang.getAppListStrings(options))) continue;
    record.set({
      [type_name]: module,
      ...(parent.id && {
        [id_name]: parent.id,
        [name]: app.tarvo.utils.getRecordName(parent),
        parent: parent.toJSON(),
      }),
    });
  }
  // A call with a contact belongs to the contact's account, because the contact has its own field.
  if (module === 'Contacts' && parent.get('account_id') && record.get('contact_id')) {
    record.set({
      parent_type: 'Accounts',
      parent_id: parent.get('account_id'),
      parent_name: parent.get('account_name'),
    });
  }
}

/** Functions for relating records to each other. */
export const relationshipUtils = {
  getRelationshipLink,
  getRelationship,
  createLinkedModel,
  populateParentFields,
};

declare module '../../app' {
  interface Services {
    relationshipUtils: typeof relationshipUtils;
  }
}
