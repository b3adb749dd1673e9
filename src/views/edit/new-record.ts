import { isEmpty } from 'lodash-es';
import { toStoredDate } from '../../fields/date/date-text';
import { app } from '../../framework/app';
import { parseDisplayDefault } from '../../framework/format/display-default';
import type { Context } from '../../framework/records/context';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';
import { getChosenDuration, getEnd } from '../appointments/appointment-times';

const EVERYBODY = [{ id: '1', name: 'Global', primary: true }];

/** Gives a new record its default values: the assigned user and the teams that can see it. */
export function fillNewRecord(record: TarvoBean): void {
  dropLockedDefaults(record);
  assignToUser(record);
  if (!record.getFieldDefinition('team_name')) return;
  const teams = [record.get('team_name'), app.user.getPreference('default_teams')].find((each) => each);
  record.set('team_name', isEmpty(teams) ? deepCopy(EVERYBODY) : deepCopy(teams));
}

/** The server rejects values of fields that the user may not edit. */
function dropLockedDefaults(record: TarvoBean): void {
  const defaults = Object.keys(record.getDefault());
  const locked = defaults.filter((name) => !app.acl.hasAccessToModel('create', record, name));
  record.set(Object.fromEntries(locked.map((name) => [name, undefined])), { unset: true });
}

/** An empty default means that the module's records start without an assigned user. */
function assignToUser(record: TarvoBean): void {
  const field = record.getFieldDefinition('assigned_user_name');
  if (field?.type !== 'relate' || !field.id_name || field.default === '' || field.default === null) return;
  if (record.get(field.id_name) && record.get(field.name)) return;
  record.set({ [field.id_name]: app.user.get('id'), [field.name]: app.user.get('full_name') });
}

/**
 * Adds the required dates that no form has proposed, because there is none or because it lacks their fields, and the end of a
 * call or meeting.
 */
export function addRequiredDates(record: TarvoBean): void {
  for (const { name, type, required, display_default } of Object.values(record.fields ?? {})) {
    if (!required || record.has(name) || !app.acl.hasAccessToModel('create', record, name)) continue;
    const date = parseDisplayDefault(String(display_default ?? ''));
    if (date instanceof Date) addDate(record, name, toStoredDate(date, type));
  }
  if (['Calls', 'Meetings'].includes(record.module) && !record.has('date_end')) {
    addDate(record, 'date_end', getEnd(record.get('date_start'), getChosenDuration(record.attributes)));
  }
}

/** The date doesn't count as a change by the user, who may still leave the form without a question. */
function addDate(record: TarvoBean, name: string, value: string | undefined): void {
  record.set(name, value);
  record.trigger('default:taken', name);
}

/**
 * Creates the copy of the record in the context, on behalf of the screen where the user asked for it. A screen with
 * tabs needs the copy before its form does, and both must get the same one.
 */
export function copyForDuplicate(context: Context): void {
  if (context.get('model')?.isCopy()) return;
  const source = context.get('sourceModel');
  const { parentModule = '', parentModelId, ...screen } = app.controller.getScreenContext();
  // A partner that can't have a second one stays with the original.
  const link = screen.link && app.data.canHaveMany(parentModule, screen.link) ? screen.link : undefined;
  const parentModel = link ? app.data.createBean(parentModule, { id: parentModelId }) : undefined;
  const model =
    link && parentModel
      ? app.data.createRelatedBean(parentModel, null, link)
      : app.data.createBean(context.get('module'));
  if (source instanceof TarvoBean) model.copy(source);
  context.set({ model, parentModel, parentModule, parentModelId, link, create: true, duplicate: true });
}
