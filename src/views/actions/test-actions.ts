import { modules } from '../../app/config/modules';
import { getClosedStatusValue } from '../../app/utils/modules';
import { app } from '../../framework/app';
import { subpanelUtils } from '../../framework/records/relations/subpanels';
import { setUpLists } from '../list/test-list';
import { builtInActions } from './built-in-actions';

/** Sets up the app's built-in actions, for accounts with contacts and calls. */
export function setUpActions(): void {
  setUpLists();
  const { Accounts, Calls } = app.metadata.getModules();
  Object.assign(Calls?.fields ?? {}, { status: { name: 'status', type: 'enum' } });
  const components = [
    { context: { link: 'contacts' }, module: 'Contacts', label: 'People', creatable: true, linkable: true },
    { context: { link: 'calls' }, module: 'Calls', label: 'Calls', creatable: true, linkable: false },
  ];
  Object.assign(Accounts ?? {}, { layouts: { subpanels: { meta: { components } } } });
  app.metadata.getModuleNames = ({ access = '' } = {}) =>
    Object.keys(app.metadata.getModules()).filter((module) => app.acl.hasAccess(access, module));
  Object.assign(app, {
    builtInActions,
    config: { ...app.config, modules },
    lang: { ...app.lang, getModuleName: (module: string) => module, getModString: () => undefined },
    subpanelUtils,
    tarvo: { ...app.tarvo, utils: { ...app.tarvo.utils, getClosedStatusValue } },
  });
}
