import { isString, omit, omitBy, pick, pickBy } from 'lodash-es';
import { buildRoute } from '../../app/utils/routes';
import type { ButtonAction } from '../../fields/actionbutton/action-button';
import { takePreferredCurrency } from '../../fields/currency/choose-currency';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import { getCopiedFields } from '../../framework/records/copy-rules';
import { canBeCopied, isKnown } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { completeValue } from '../../framework/records/unset-values';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { isEmptyValue } from '../../framework/utils/objects';
import { canCopyAmounts, canCopyValue } from '../actions/copy-amounts';
import { openForm } from '../actions/dynamic-forms';
import { completeAppointment } from '../appointments/copied-appointment';
import { addRequiredDates, fillNewRecord } from '../edit/new-record';
import { takeFromParent } from '../edit/parent-values';
import { completeOpportunity } from '../opportunity-form/copied-opportunity';
import type { ButtonTarget } from './action-buttons';
import { demandAccess, demandDone, demandKnown } from './action-failure';
import type { ButtonStep } from './button-run';
import { convertTaken, enterInNew, LINE_ITEMS, loadWhole } from './currencies';
import { convertDate, readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { announceSave, demandValid, tellOfSuccess } from './save-values';
import { dropCalculatedDefaults } from './unseen-defaults';

const FAILURE = 'LBL_ACTION_CREATE_FAILURE';

/** Fields that belong to a single record and are never copied. */
const NEVER_COPIED = (
  'id _acl _hash _module user_sync created_by modified_by_name modified_user_id modified_user_link created_by_link ' +
  'created_by_name date_entered date_modified locked_fields _erased_fields acl_team_names acl_team_set_id sync_key ' +
  'team_count_link'
).split(' ');

const APPOINTMENTS = ['Calls', 'Meetings'];

/** Whether the user may create records of the module and complete them. */
export function canStart(module: string): boolean {
  return app.acl.hasAccess('edit', module) && canCreateModule(module);
}

/**
 * Creates a record with values of the current one. Saves it at once, or opens a form so that the user can check it
 * first.
 */
export async function createRecord(
  properties: ButtonAction['properties'],
  {
    model,
    view,
    step = {},
    isOnShow = app.controller.layoutManager.watchShown(),
  }: ButtonTarget & { step?: ButtonStep },
): Promise<void> {
  const module = String(properties.module);
  demandAccess(canStart(module));
  const source = await readWhole(model, view.isEditView());
  const isCopy = isTrue(properties.copyFromParent);
  demandKnown(!isCopy || canBeCopied(source), FAILURE);
  demandAccess(!isCopy || canCopyAmounts(source, module));
  const created = startRecord(source, module, properties);
  const isSaved = isTrue(properties.autoCreate);
  if (isSaved) dropCalculatedDefaults(created);
  if (isCopy) copyCommonFields(created, source);
  const taken = readChosenFields(created, source, properties.parentAttributes);
  await enterInNew(created, taken, FAILURE);
  const entries = readEntries(created, properties.attributes).filter(({ field }) =>
    isStored(created, field.name),
  );
  const entered = await resolveEntries(entries, { source, created, label: FAILURE });
  await enterInNew(created, entered, FAILURE);
  if (isSaved) await saveWithKeptId(created, model, step);
  else {
    demandDone(isOnShow());
    const chosen = pick(created.attributes, Object.keys({ ...taken, ...entered }));
    await openNewForm(created, source, { isOverForm: view.isEditView(), chosen });
  }
}

/** Whether the new record is a copy of the current one, with everything that belongs to it. */
function isCopyOf(source: TarvoBean, created: TarvoBean): boolean {
  return created.isCopy() && created.module === source.module;
}

/**
 * Loads the complete record, because a screen only has the first records of long lists. Keeps unsaved changes of the
 * user.
 */
async function readWhole(model: TarvoBean, isInForm: boolean): Promise<TarvoBean> {
  const { module, attributes } = model;
  // Without a list of fields, only the recurrence of a call or meeting is loaded.
  const settings = APPOINTMENTS.includes(module) ? { view: 'edit', fields: getCopiedFields(module) } : {};
  const whole = await loadWhole(model, settings);
  const lists = isInForm ? [] : Object.keys(model.getCollectionFields(attributes));
  const shown = omit(attributes, lists, '_is_whole', '_known_lists', '_awaited_fields');
  return whole.set(pickBy(shown, (_value, name) => isKnown(model, name)));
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
  takePreferredCurrency(record);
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
    const type = record.getFieldDefinition(name)?.type;
    const isSame = type === source.getFieldDefinition(name)?.type;
    // Other lists, such as comments and attachments, stay with the original.
    const isOwn = type !== 'collection' || name === LINE_ITEMS;
    // An empty value doesn't replace a default.
    const hasValue = !isEmptyValue(source.get(name)) && isOffered(record, source, name);
    return isSame && isOwn && !NEVER_COPIED.includes(name) && hasValue;
  });
  record.copy(source, names);
  if (APPOINTMENTS.includes(record.module)) completeAppointment(record, source);
  if (record.module === 'Opportunities' && isCopyOf(source, record)) completeOpportunity(record, source);
}

/** Dropdowns with the same name can have other options in another module. */
function isOffered(record: TarvoBean, source: TarvoBean, name: string): boolean {
  const options = record.getFieldDefinition(name)?.options;
  const value = source.get(name);
  if (!isString(options) || !isString(value)) return true;
  if (options === source.getFieldDefinition(name)?.options) return true;
  const keys = app.lang.getAppListKeys(options);
  return !keys.length || keys.includes(value);
}

function readChosenFields(record: TarvoBean, source: TarvoBean, choice: unknown): Attributes {
  const values: Attributes = {};
  for (const entry of Object.values(membersOf(choice))) {
    const { fieldName, parentFieldName } = membersOf(entry);
    const field = record.getFieldDefinition(String(fieldName));
    const parentField = source.getFieldDefinition(String(parentFieldName));
    if (!field?.name || !parentField?.name || NEVER_COPIED.includes(field.name)) continue;
    demandKnown(isKnown(source, parentField.name), FAILURE);
    // Without its currency, an amount would be wrong.
    demandAccess(field.name !== 'currency_id' || canCopyValue(source, parentField.name, record, field.name));
    if (!isStored(record, field.name)) continue;
    const value = completeValue(convertDate(source.get(parentField.name), parentField, field), field);
    if (value === undefined) continue;
    values[field.name] = value;
    if (field.type === 'relate' && field.id_name && parentField.type === 'relate' && parentField.id_name) {
      values[field.id_name] = source.get(parentField.id_name);
    }
  }
  return convertTaken(values, source, record);
}

/**
 * The server doesn't store what the user may not enter, so the form must not show it. A currency isn't left out: without
 * it, the amounts would be wrong, so the step stops instead.
 */
function isStored(record: TarvoBean, name: string): boolean {
  return name === 'currency_id' || app.acl.hasAccessToModel('edit', record, name);
}

async function saveWithKeptId(record: TarvoBean, source: TarvoBean, step: ButtonStep): Promise<void> {
  step.newId ??= generateUUID();
  record.newId = step.newId;
  await app.drafts?.write();
  const quotes = record.module === 'Quotes' ? await app.areas.load('quotes') : undefined;
  if (quotes && isCopyOf(source, record)) await quotes.saveCopiedQuote(record, () => save(record, step));
  else {
    await quotes?.completeNewQuote(record);
    await save(record, step);
  }
  step.newId = undefined;
}

async function save(record: TarvoBean, step: ButtonStep): Promise<void> {
  fillNewRecord(record);
  addRequiredDates(record);
  await demandValid(record, FAILURE);
  await saveOnce(record, {
    hasCustomSuccessAlert: true,
    relate: Boolean(record.link),
    fields: Object.keys(record.attributes),
  });
  announceSave(record, { isCreate: true });
  step.text = tellOfSuccess(record.id, 'LBL_ACTION_CREATE_RECORD_SUCCESS', {
    module: app.lang.getModuleName(record.module),
    recordName: getRecordName(record),
    recordUrl: `#${app.router.buildRoute(record.module, record.id)}`,
  });
}

/** Opens a form with the new record. `chosen` are the values that the administrator has chosen for it. */
async function openNewForm(
  record: TarvoBean,
  source: TarvoBean,
  { isOverForm, chosen }: { isOverForm: boolean; chosen: Attributes },
): Promise<void> {
  const { module } = record;
  const link = record.link?.name;
  const isCopy = isCopyOf(source, record);
  if (!isOverForm && !isCopy) {
    const url = buildRoute(record, { hash: { link, action: 'create' } });
    app.controller.navigate({ url, data: { defaultFieldsValues: getValues(record) } });
    return;
  }
  const parent = link && { link, parentModule: source.module, parentModelId: source.id, parentModel: source };
  // The form completes the copy like one that the user makes, and then enters the chosen values again.
  const copy = isCopy && { duplicate: true, sourceModel: source };
  const data = { byActionButton: isOverForm, defaultFieldsValues: isCopy ? chosen : getValues(record) };
  await openForm(module, { create: true, model: record, ...parent, ...copy }, { data });
}

function getValues({ attributes }: TarvoBean): Attributes {
  return omitBy(attributes, (value) => value === undefined);
}
