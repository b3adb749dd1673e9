import { canModuleBeGeocoded } from '../../app/utils/maps';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { closeAndSave, closeRecord } from './close-record';
import {
  canBeAnswered,
  canCreateInList,
  canCreateInPicker,
  canDuplicate,
  canEdit,
  canEscalate,
  canMarkFavorite,
  canUnlink,
  isSentMail,
} from './conditions';
import {
  callRecord,
  mailRecord,
  needsMailAddress,
  needsValue,
  openLink,
  textRecord,
} from './contact-actions';
import {
  canBecomeOpportunity,
  canBeQuoted,
  canConvertLead,
  convertLead,
  convertToOpportunity,
  convertToQuote,
} from './convert-records';
import { deleteRecord, isInSeries } from './delete-record';
import { copyAllDocumentsActions, copyDocumentActions } from './drive-actions';
import { withForms } from './form-actions';
import { needsPlace, placeRecord, showRecordOnMap, showWayToRecord } from './map-actions';
import { MergeAction } from './merge-action';
import { canHaveDocuments, openDocuments } from './open-documents';
import { editListRecord, goTo } from './record-screens';
import { canExtendList, canExtendRecord, extendRecord } from './related-records';
import { shareRecord } from './share-record';
import { signatureActions, signDocumentAction } from './signature-actions';
import { SwitchAction } from './switch-action';

/** A built-in action: where it is offered, for which records, and its position. */
export interface ActionRow extends RecordAction {
  /** True if it only applies to related records of another record, false if it never does. */
  behindLink?: boolean;
  /** The parts of the action that depend on the record or list. */
  describe?(subject: TarvoBean | BeanCollection): Partial<RecordAction>;
}

const LIST_ITEM = 'context-menu';
const CARD = 'toolbar';
const LIST_SCREEN = 'right-menu-list';
const RECORD_SCREEN = 'right-menu-detail';
const CALENDAR_SCREEN = 'right-menu-calendar';
const FORM = 'edit-menu';

/** A sent e-mail can be answered and forwarded. */
const emailActions: ActionRow[] = [
  {
    name: 'reply-email',
    types: [LIST_ITEM, CARD, RECORD_SCREEN],
    modules: ['Emails'],
    rank: 1,
    label: 'LBL_EMAIL_REPLY',
    iconKey: 'actions.reply',
    stateHandlers: { isVisible: canBeAnswered },
    handler: withForms((forms) => forms.answerMail('reply')),
  },
  {
    name: 'replyAll-email',
    types: [LIST_ITEM, CARD, RECORD_SCREEN],
    modules: ['Emails'],
    rank: 2,
    label: 'LBL_EMAIL_REPLY_ALL',
    iconKey: 'actions.reply-all',
    stateHandlers: { isVisible: canBeAnswered },
    handler: withForms((forms) => forms.answerMail('replyAll')),
  },
  {
    name: 'forward-email',
    types: [LIST_ITEM, CARD, RECORD_SCREEN],
    modules: ['Emails'],
    rank: 3,
    label: 'LBL_EMAIL_FORWARD',
    iconKey: 'actions.forward',
    stateHandlers: { isVisible: canBeAnswered },
    handler: withForms((forms) => forms.answerMail('forward')),
  },
];

const convertLeadAction: ActionRow = {
  name: 'convert',
  types: [LIST_ITEM, CARD, RECORD_SCREEN],
  modules: ['Leads'],
  rank: 10,
  label: 'LBL_CONVERT',
  iconKey: 'actions.convert',
  stateHandlers: { isVisible: canConvertLead },
  handler: convertLead,
};

/** For a record in a list or on its card. */
export const recordActions: ActionRow[] = [
  ...emailActions,
  {
    name: 'edit',
    types: [LIST_ITEM],
    // Users answer sent e-mails more often than they edit them.
    describe: (mail: TarvoBean) => ({ rank: isSentMail(mail) ? 5 : 1 }),
    label: 'LBL_EDIT_BUTTON',
    iconKey: 'actions.edit',
    stateHandlers: { isVisible: canEdit },
    handler: editListRecord,
  },
  {
    name: 'delete',
    types: [LIST_ITEM],
    behindLink: false,
    rank: 2,
    label: 'LBL_DELETE_BUTTON',
    iconKey: 'actions.delete',
    stateHandlers: { isVisible: (_list, record) => record.hasDeleteAccess() },
    handler: deleteRecord,
  },
  {
    name: 'close',
    types: [LIST_ITEM],
    rank: 3,
    label: 'LBL_CLOSE_BUTTON_TITLE',
    iconKey: 'actions.close',
    autoClose: true,
    stateHandlers: { isVisible: (_list, record) => record.isCloseActionAvailable() },
    handler: closeRecord,
  },
  {
    name: 'phone',
    types: [LIST_ITEM, CARD],
    rank: 4,
    label: 'LBL_CALL_BUTTON',
    iconKey: 'actions.call',
    autoClose: true,
    stateHandlers: needsValue('phoneFields'),
    handler: callRecord,
  },
  {
    name: 'unlink',
    types: [LIST_ITEM],
    rank: 5,
    label: 'LBL_UNLINK_BUTTON',
    iconKey: 'actions.unlink',
    stateHandlers: { isVisible: canUnlink },
    handler: (list: ActionView, record: TarvoBean) => list._deleteRecord?.(record, true),
  },
  {
    name: 'favorite',
    types: [LIST_ITEM],
    rank: 6,
    isFavorite: true,
    describe: (record: TarvoBean) =>
      isOn(record.get('my_favorite'))
        ? { label: 'LBL_UNFAVORITE', iconKey: 'actions.favorite' }
        : { label: 'LBL_FAVORITE', iconKey: 'actions.unfavorite' },
    stateHandlers: { isVisible: canMarkFavorite },
    handler: (list: ActionView, record: TarvoBean) => list.onToggleFieldValue?.(record, 'favorite'),
  },
  {
    name: 'email',
    types: [LIST_ITEM, CARD],
    rank: 7,
    label: 'LBL_EMAIL_BUTTON',
    iconKey: 'actions.email',
    autoClose: true,
    stateHandlers: needsMailAddress,
    handler: mailRecord,
  },
  {
    name: 'map',
    types: [LIST_ITEM, CARD],
    rank: 8,
    label: 'LBL_MAP_BUTTON',
    iconKey: 'actions.map',
    stateHandlers: needsPlace,
    handler: showRecordOnMap,
  },
  {
    name: 'route-to',
    types: [LIST_ITEM],
    rank: 8,
    label: 'LBL_MAP_ROUTE_FROM_A_CURRENT_RECORD',
    iconKey: 'actions.route',
    // The way starts at the list's central record.
    stateHandlers: { isVisible: (list) => Boolean(list.isMapsList) },
    handler: showWayToRecord,
  },
  {
    name: 'message',
    types: [LIST_ITEM, CARD],
    rank: 9,
    label: 'LBL_SMS_BUTTON',
    iconKey: 'actions.sms',
    autoClose: true,
    stateHandlers: needsValue('phoneFields'),
    handler: textRecord,
  },
  {
    name: 'file',
    types: [LIST_ITEM, CARD],
    rank: 10,
    describe: ({ module }) => ({ label: module === 'Emails' ? 'LBL_ATTACHMENTS' : 'LBL_FILE_BUTTON' }),
    iconKey: 'actions.file',
    stateHandlers: {
      isVisible: canHaveDocuments,
      isLoading: (_view, record) => record.docsLoading,
    },
    handler: openDocuments,
  },
  {
    name: 'url',
    types: [LIST_ITEM, CARD],
    rank: 11,
    label: 'LBL_URL_BUTTON',
    iconKey: 'actions.url',
    autoClose: true,
    stateHandlers: needsValue('urlFields'),
    handler: openLink,
  },
  MergeAction.getAction({ types: [LIST_ITEM], rank: 12, autoClose: true }),
  ...copyDocumentActions,
  signDocumentAction,
  convertLeadAction,
];

/** For the whole screen of a list or record. */
export const screenActions: ActionRow[] = [
  ...emailActions,
  SwitchAction.getAction({ rank: 1 }),
  {
    name: 'link-related',
    types: [LIST_SCREEN],
    behindLink: true,
    rank: 10,
    describe: nameAfterModule('LBL_ASSOC_EXISTING'),
    iconKey: 'menu.linkRelated',
    stateHandlers: { isVisible: canExtendList('associate') },
    handler: goTo('associate'),
  },
  {
    name: 'create-related',
    types: [LIST_SCREEN],
    behindLink: true,
    rank: 20,
    describe: nameAfterModule('LBL_CREATE_RELATED'),
    iconKey: 'menu.create',
    isQuickAction: true,
    stateHandlers: { isVisible: canExtendList('create') },
    handler: goTo('create'),
  },
  {
    name: 'create',
    types: [LIST_SCREEN],
    behindLink: false,
    describe: nameAfterModule('LBL_CREATE_MODULE'),
    iconKey: 'menu.create',
    isQuickAction: true,
    stateHandlers: { isVisible: canCreateInList },
    handler: goTo('create'),
  },
  {
    name: 'create',
    types: [CALENDAR_SCREEN],
    rank: 999,
    label: 'LBL_MOBILE_CALENDAR_SETTINGS',
    iconKey: 'actions.settings',
    isQuickAction: true,
    handler: (calendar: ActionView) => calendar.showSettings?.(),
  },
  {
    name: 'create-parent',
    types: [LIST_SCREEN],
    describe: nameAfterModule('LBL_CREATE_MODULE'),
    iconKey: 'menu.create',
    isQuickAction: true,
    stateHandlers: { isVisible: canCreateInPicker },
    handler: withForms((forms) => forms.createForPicker),
  },
  {
    name: 'edit',
    types: [RECORD_SCREEN],
    rank: 9,
    label: 'LBL_EDIT_BUTTON',
    iconKey: 'actions.edit',
    stateHandlers: { isVisible: canEdit },
    handler: goTo('edit'),
  },
  {
    name: 'edit_recurrences',
    types: [RECORD_SCREEN],
    rank: 10,
    label: 'LBL_EDIT_ALL_RECURRENCES',
    iconKey: 'actions.edit',
    stateHandlers: { isVisible: (_view, record) => isInSeries(record) && canEdit(_view, record) },
    handler: withForms((forms) => forms.editSeries),
  },
  {
    name: 'duplicate',
    types: [RECORD_SCREEN],
    rank: 10,
    label: 'LBL_DUPLICATE_BUTTON_LABEL',
    iconKey: 'menu.duplicate',
    stateHandlers: { isVisible: canDuplicate },
    handler: withForms((forms) => forms.duplicateRecord),
  },
  {
    name: 'link-related',
    types: [RECORD_SCREEN],
    behindLink: false,
    rank: 10,
    label: 'LBL_ASSOC_RELATED_RECORD',
    iconKey: 'menu.linkRelated',
    stateHandlers: { isVisible: canExtendRecord('associate') },
    handler: extendRecord('associate'),
  },
  {
    name: 'create-related',
    types: [RECORD_SCREEN],
    behindLink: false,
    rank: 20,
    label: 'LBL_CREATE_RELATED_RECORD',
    iconKey: 'menu.create',
    isQuickAction: true,
    stateHandlers: { isVisible: canExtendRecord('create') },
    handler: extendRecord('create'),
  },
  {
    name: 'share',
    types: [RECORD_SCREEN],
    rank: 30,
    label: 'LBL_RECORD_SHARE_BUTTON',
    iconKey: 'menu.share',
    handler: shareRecord,
  },
  {
    name: 'convert-to-quote',
    types: [RECORD_SCREEN],
    modules: ['RevenueLineItems'],
    rank: 34,
    describe: ({ module }) => ({ label: app.lang.get('LBL_CONVERT_TO_QUOTE', module) }),
    iconKey: 'actions.convert',
    stateHandlers: { isVisible: canBeQuoted },
    handler: convertToQuote,
  },
  {
    name: 'convert-to-opportunity',
    types: [RECORD_SCREEN],
    modules: ['Quotes'],
    rank: 36,
    describe: ({ module }) => ({ label: app.lang.get('LBL_QUOTE_TO_OPPORTUNITY_LABEL', module) }),
    iconKey: 'actions.convert',
    stateHandlers: { isVisible: canBecomeOpportunity },
    handler: convertToOpportunity,
  },
  {
    name: 'escalate',
    types: [RECORD_SCREEN],
    rank: 50,
    label: 'LBL_ESCALATE_BUTTON_LABEL',
    iconKey: 'actions.escalate',
    stateHandlers: { isVisible: canEscalate },
    handler: withForms((forms) => forms.escalateRecord),
  },
  MergeAction.getAction({ types: [RECORD_SCREEN], rank: 60 }),
  {
    name: 'geocode',
    types: [RECORD_SCREEN],
    rank: 1000,
    label: 'LBL_MAP_GEOCODING_RECORD',
    iconKey: 'actions.geocode',
    stateHandlers: { isVisible: (_view, record) => canModuleBeGeocoded(record.module) },
    handler: placeRecord,
  },
  ...copyAllDocumentsActions,
  ...signatureActions,
  convertLeadAction,
];

/** For the record of a form, in addition to saving it. */
export const formActions: ActionRow[] = [
  {
    name: 'close',
    types: [FORM],
    rank: 10,
    describe: ({ module }) => {
      const moduleSingular = app.lang.getModuleName(module);
      return { label: app.lang.get('LBL_CLOSE_AND_SAVE_BUTTON', module, { moduleSingular }) };
    },
    stateHandlers: { isVisible: (_header, record) => record.isCloseActionAvailable() },
    handler: closeAndSave,
  },
];

/**
 * Names the action after the module of its records. E-mails have a label of their own: they are written, not created.
 */
function nameAfterModule(label: string): ActionRow['describe'] {
  return ({ module }) => {
    const isMail = module === 'Emails' && label === 'LBL_CREATE_MODULE';
    if (isMail) return { label: 'LBL_MOBILE_EMAIL_COMPOSE' };
    return { label: app.lang.get(label, module, [app.lang.getModuleName(module)]) };
  };
}
