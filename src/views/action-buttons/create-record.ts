import { omitBy } from 'lodash-es';
import { buildRoute } from '../../app/utils/routes';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { canCopyAmounts, canCopyValue } from '../actions/copy-amounts';
import { openForm } from '../actions/dynamic-forms';
import { fillNewRecord } from '../edit/new-record';
import { takeFromParent } from '../edit/parent-values';
import type { ActionHandler } from './action-buttons';
import { demandAccess } from './action-failure';
import { readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { announceSave, demandValid, tellOfSuccess } from './save-values';

const FAILURE = 'LBL_ACTION_CREATE_FAILURE';

/** Fields that belong to a single record and are never copied. */
const NEVER_COPIED = (
  'id _acl _hash _module user_sync created_by modified_by_name modified_user_id modified_user_link created_by_link ' +
  'created_by_name date_entered date_modified locked_fields _erased_fields acl_team_names acl_team_set_id sync_key ' +
  'team_count_link'
).split(' ');

/**
 * The ids of records that couldn't be saved, by their source record and the settings of the step. The server may have
 * stored them although its answer was lost, so the next attempt uses the same id.
 */
const unconfirmed = new WeakMap<TarvoBean, Map<string, string>>();

/**
 * Creates a record with values of the current one. Saves it at once, or opens a form so that the user can check it
 * first.
 */
export const createRecord: ActionHandler = async (properties, { model, view }) => {
  const module = String(properties.module);
  demandAccess(app.acl.hasAccess('edit', module) && canCreateModule(module));
  const isOnShow = app.controller.layoutManager.watchShown();
  const source = await readWhole(model);
  const isCopy = isTrue(properties.copyFromParent);
  demandAccess(!isCopy || canCopyAmounts(source, module));
  const created = startRecord(source, module, properties);
  if (isCopy) copyCommonFields(created, source);
  copyChosenFields(created, source, properties.parentAttributes);
  const entries = readEntries(created, properties.attributes);
  created.set(await resolveEntries(entries, { source, created, label: FAILURE }));
  if (isTrue(properties.autoCreate)) await saveWithKeptId(created, model, JSON.stringify(properties));
  else if (isOnShow()) await openNewForm(created, source, view.isEditView());
};

/** Loads the complete record, because a screen only has the values it shows. Keeps unsaved changes of the user. */
async function readWhole({ module, id, attributes }: TarvoBean): Promise<TarvoBean> {
  const whole = app.data.createBean(module, { id });
  await whole.fetchAsync();
  return whole.set(attributes);
}

function startRecord(source: TarvoBean, module: string, { mustLinkRecord, link }: Attributes): TarvoBean {
  const name = String(link);
  if (isTrue(mustLinkRecord) && source.getFieldDefinition(name)?.type === 'link') {
    const related = app.data.createRelatedBean(source, null, name);
    takeFromParent(related, { values: source.attributes, module: source.module, link: name });
    app.relationshipUtils.populateParentFields(related, source);
    // This is a copy of the whole parent. The other fields name it, which is enough.
    return related.unset('parent');
  }
  const record = app.data.createBean(module);
  // The new record requires a link to the current one.
  for (const field of record.fieldsOfType('relate')) {
    const { name: own = '', rname = 'name', id_name, required } = field;
    if (!required || field.module !== source.module) continue;
    record.set({ [own]: source.get(rname), ...(id_name && { [id_name]: source.id }) });
  }
  return record;
}

function copyCommonFields(record: TarvoBean, source: TarvoBean): void {
  const names = Object.keys(record.fields ?? {}).filter((name) => {
    const isSame = record.getFieldDefinition(name)?.type === source.getFieldDefinition(name)?.type;
    return isSame && !NEVER_COPIED.includes(name) && source.get(name) !== undefined;
  });
  record.copy(source, names);
}

function copyChosenFields(record: TarvoBean, source: TarvoBean, choice: unknown): void {
  for (const entry of Object.values(membersOf(choice))) {
    const { fieldName, parentFieldName } = membersOf(entry);
    const field = record.getFieldDefinition(String(fieldName));
    const parentField = source.getFieldDefinition(String(parentFieldName));
    if (!field?.name || !parentField?.name || NEVER_COPIED.includes(field.name)) continue;
    // Without its currency, an amount would be wrong.
    demandAccess(field.name !== 'currency_id' || canCopyValue(source, parentField.name, record, field.name));
    record.set(field.name, source.get(parentField.name));
    if (field.type === 'relate' && field.id_name && parentField.type === 'relate' && parentField.id_name) {
      record.set(field.id_name, source.get(parentField.id_name));
    }
  }
}

async function saveWithKeptId(record: TarvoBean, source: TarvoBean, step: string): Promise<void> {
  const ids = unconfirmed.get(source) ?? new Map<string, string>();
  unconfirmed.set(source, ids);
  record.newId = ids.get(step) ?? generateUUID();
  ids.set(step, record.newId);
  await save(record);
  ids.delete(step);
}

async function save(record: TarvoBean): Promise<void> {
  fillNewRecord(record, 'create');
  await demandValid(record, FAILURE);
  await saveOnce(record, {
    hasCustomSuccessAlert: true,
    relate: Boolean(record.link),
    fields: Object.keys(record.attributes),
  });
  announceSave(record, { isCreate: true });
  tellOfSuccess(record.id, 'LBL_ACTION_CREATE_RECORD_SUCCESS', {
    module: app.lang.getModuleName(record.module),
    recordName: getRecordName(record),
    recordUrl: `#${app.router.buildRoute(record.module, record.id)}`,
  });
}

async function openNewForm(record: TarvoBean, source: TarvoBean, isOverForm: boolean): Promise<void> {
  const { module } = record;
  const link = record.link?.name;
  const defaultFieldsValues = omitBy(record.attributes, (value) => value === undefined);
  if (!isOverForm) {
    const url = buildRoute(record, { hash: { link, action: 'create' } });
    app.controller.navigate({ url, data: { defaultFieldsValues } });
    return;
  }
  const parent = link && { link, parentModule: source.module, parentModelId: source.id, parentModel: source };
  await openForm(
    module,
    { create: true, model: record, ...parent },
    {
      data: { byActionButton: true, defaultFieldsValues },
    },
  );
}
