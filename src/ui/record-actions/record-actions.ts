/*
 * Builds the actions that the app itself offers for one record, as plain definitions with
 * handlers. The readable phone and link fields are looked up once, and the state and action
 * handlers below share these lists. The record action manager later filters the definitions by
 * place, calculates their states and sorts them. The handlers hand the work over to the view or to
 * the device services, and do nothing if these are absent.
 */
import { supportsFavorite } from '../../app/utils/modules';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from './record-action';

type FieldsOfUse = 'phoneFields' | 'urlFields';

/** What can be done with a record in lists and on its screen, as far as it is possible with this one. */
export function buildRecordActions({
  view,
  model,
}: {
  view: ActionView;
  model: TarvoBean | BeanCollection;
}): RecordAction[] {
  // The states and labels below are about a single record, so a list gets no actions from here.
  if (!(model instanceof TarvoBean)) return [];
  // The lists belong to this record's module and the user's access to it. The handlers get a
  // record again when they run, and it has to be the one the actions were built for.
  const phones = getReadableFields(view, model, 'phoneFields');
  const links = getReadableFields(view, model, 'urlFields');
  // Calling and texting share these rules. The manager turns each result into a boolean, so no
  // readable phone field hides the action. Fields without data only disable it, and two entries or
  // more make the user choose.
  const phoneStates: RecordAction['stateHandlers'] = {
    isVisible: () => phones.length,
    isEnabled: (_view, record) => record.isDataDefined(phones),
    isMultipleChoice: (_view, record) => record.getFieldsDataArray(phones).length > 1,
  };
  // The order here doesn't matter, because the manager sorts by rank. A context menu with all of
  // them shows delete (2), phone (4), unlink (5), favorite (6), message (9) and url (11).
  return [
    {
      name: 'favorite',
      types: ['context-menu'],
      label: model.isFavorite() ? 'LBL_UNFAVORITE' : 'LBL_FAVORITE',
      iconKey: model.isFavorite() ? 'actions.favorite' : 'actions.unfavorite',
      rank: 6,
      isFavorite: true,
      stateHandlers: {
        // This looks at the module of the view, not of the record: an account in the "Recents"
        // list doesn't get the action. A view without a module passes the first check.
        isVisible: ({ module = '' }, record) =>
          !['Search', 'Recents'].includes(module) && supportsFavorite(record),
      },
      handler: (list: ActionView, record: TarvoBean) =>
        list.onToggleFieldValue?.(record, 'favorite', 'my_favorite'),
    },
    {
      name: 'unlink',
      types: ['context-menu'],
      label: 'LBL_UNLINK_BUTTON',
      iconKey: 'actions.unlink',
      rank: 5,
      stateHandlers: {
        // The view has to allow unlinking, so leaving the property unset hides the action. A null
        // relationship is replaced with an empty object for the access check.
        isVisible: ({ unlinkVisible, relateFields, relationship }, record) =>
          unlinkVisible && record.hasUnlinkAccess(relateFields, relationship ?? {}),
      },
      // The flag tells the view to remove the link. The delete action calls the same method
      // without it.
      handler: (list: ActionView, record: TarvoBean) => list._deleteRecord?.(record, true),
    },
    {
      name: 'delete',
      types: ['context-menu'],
      label: 'LBL_DELETE_BUTTON',
      iconKey: 'actions.delete',
      rank: 2,
      stateHandlers: { isVisible: (_view, record) => !record.link && record.hasDeleteAccess() },
      handler: (list: ActionView, record: TarvoBean) => list._deleteRecord?.(record),
    },
    {
      name: 'phone',
      types: ['context-menu', 'toolbar'],
      label: 'LBL_CALL_BUTTON',
      iconKey: 'actions.call',
      rank: 4,
      autoClose: true,
      stateHandlers: phoneStates,
      handler: (_view: ActionView, record: TarvoBean) =>
        app.deviceServices?.callPhone(record.getFieldsDataArray(phones), { model: record }),
    },
    {
      name: 'message',
      types: ['context-menu', 'toolbar'],
      label: 'LBL_SMS_BUTTON',
      iconKey: 'actions.sms',
      rank: 9,
      autoClose: true,
      stateHandlers: phoneStates,
      handler: (_view: ActionView, record: TarvoBean) =>
        app.deviceServices?.sendSms(record.getFieldsDataArray(phones)),
    },
    {
      name: 'url',
      types: ['context-menu', 'toolbar'],
      label: 'LBL_URL_BUTTON',
      iconKey: 'actions.url',
      rank: 11,
      autoClose: true,
      stateHandlers: {
        isVisible: () => links.length,
        isEnabled: (_view, record) => record.isDataDefined(links),
        isMultipleChoice: (_view, record) => record.getFieldsDataArray(links).length > 1,
      },
      handler: (_view: ActionView, record: TarvoBean) =>
        app.deviceServices?.openUrl(record.getFieldsDataArray(links), { encode: true }),
    },
  ];
}

/** The fields of one use that the user may read; only those that the view's data names count. */
function getReadableFields(view: ActionView, record: TarvoBean, use: FieldsOfUse): FieldDefinition[] {
  // A view without data for this module or use gives an empty list, so the matching actions stay
  // hidden.
  return record.getAccessibleFields(view.modContextData?.[record.module]?.[use] ?? []);
}
