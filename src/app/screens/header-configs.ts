import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { HeaderConfig } from './header-config';
import type { LayoutDefinition } from './screen-options';

/** What a header depends on: the kind of screen, its module and its record. */
export interface HeaderSubject
  extends Pick<
    LayoutDefinition,
    'baseType' | 'module' | 'parentModule' | 'link' | 'create' | 'isLoggingCall'
  > {
  model?: TarvoBean;
}

type Row = (subject: HeaderSubject, module: string) => HeaderConfig;

/** Header settings by kind of screen. */
const ROWS: Record<string, Row> = {
  errorEmulation: () => ({ title: 'Error Emulation', save: false, back: true }),
  offlineSettings: () => ({ title: getText('LBL_OFFLINE_DEBUG_SETTINGS'), mainMenu: true, back: true }),
  offlineStats: () => ({ title: getText('LBL_BULK_LOAD_OFFLINE_RECORDS'), mainMenu: true, back: true }),
  offline: () => ({ title: getText('LBL_OFFLINE_MENU_SETTINGS'), mainMenu: true, back: true }),
  about: () => ({
    title: getText('LNK_ABOUT'),
    mainMenu: app.api.isAuthenticated() && app.isSynced,
    rightMenu: false,
    back: true,
  }),
  settings: () => ({ title: getText('LNK_SETTINGS'), save: true, cancel: true }),
  'notification-settings': () => ({
    title: getText('LNK_NOTIFICATIONS_SETTINGS'),
    save: true,
    cancel: true,
  }),
  'callerid-settings': () => ({ title: getText('LBL_CALLER_ID_SETTINGS'), mainMenu: true, back: true }),
  detail: ({ link }, module) =>
    module === 'TxLog'
      ? { title: getText('LBL_TX_LOG_DETAIL'), cancel: true }
      : { title: getRecordTitle(module, link), mainMenu: true, rightMenu: true, back: true },
  edit: (subject, module) => ({
    title: getEditTitle(subject, module),
    save: true,
    cancel: true,
    mainMenu: false,
  }),
  list: (subject, module) => (LISTS[module] ?? getListHeader)(subject, module),
  'selection-list': ({ parentModule = '', link = '' }, module) => ({
    title: getTextWithName('LBL_ASSOC', module),
    save: app.data.canHaveMany(parentModule, link),
    cancel: true,
    search: true,
    back: false,
    rightMenu: false,
  }),
};

/** Header settings of lists that differ from the others, by module. */
const LISTS: Record<string, Row> = {
  Activities: () => ({ title: getText('LBL_ACTIVITY_STREAM'), mainMenu: true }),
  Search: () => ({
    title: getText('LBL_MOBILE_GLOBAL_SEARCH'),
    mainMenu: true,
    rightMenu: true,
    search: true,
  }),
  Teams: (subject, module) => ({ ...getListHeader(subject, module), rightMenu: false, save: false }),
  TxLog: () => ({ title: getText('LBL_TX_LOG'), mainMenu: true, back: true }),
};

function getListHeader({ link }: HeaderSubject, module: string): HeaderConfig {
  const name = app.lang.getModuleName(module, { plural: true });
  const common = { mainMenu: true, rightMenu: true };
  if (!link) return { ...common, title: name };
  return { ...common, title: app.lang.get('LBL_RELATED_MODULE_PLURAL', module, [name]), back: true };
}

function getRecordTitle(module: string, link?: string): string {
  return link ? getTextWithName('LBL_RELATED_MODULE', module) : app.lang.getModuleName(module);
}

function getEditTitle({ create, link, isLoggingCall, model }: HeaderSubject, module: string): string {
  if (create) {
    return getTextWithName(link && !isLoggingCall ? 'LBL_CREATE_RELATED' : 'LBL_CREATE_MODULE', module);
  }
  const isEditable = app.acl.hasAccess('edit', module) && (model?.hasEditAccess() ?? true);
  if (!isEditable) return getRecordTitle(module, link);
  return getTextWithName(link ? 'LBL_EDIT_RELATED' : 'LBL_EDIT', module);
}

function getText(label: string): string {
  return app.lang.get(label);
}

function getTextWithName(label: string, module: string): string {
  return app.lang.get(label, module, [app.lang.getModuleName(module)]);
}

/** Returns the initial header settings of a screen. Empty for a kind of screen that isn't in the table. */
export function getHeaderConfig(subject: HeaderSubject): HeaderConfig {
  const module = subject.module ?? subject.parentModule ?? '';
  return ROWS[subject.baseType ?? '']?.(subject, module) ?? {};
}
