import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { sendEmailAction } from './email-participants';

/** Users can't create records of these modules here. */
const MODULES_WITHOUT_ENTRY = ['Tags', 'Calendar', 'OutboundEmail'];

/** Archives an e-mail that was sent from another app. The list of e-mails offers this, too. */
export const archiveMail: RecordAction = {
  name: 'archive-Emails-record',
  types: ['right-menu-list'],
  modules: ['Search', 'Emails'],
  rank: 40,
  label: 'LBL_ARCHIVE_EMAIL',
  iconModule: 'Emails',
  stateHandlers: { isVisible: () => canCreateModule('Emails') },
  handler: () => app.controller.navigate({ url: 'Emails/create', data: { isArchiveCreate: true } }),
};

/** The global search offers to create a record in each module. */
export function buildSearchActions(): RecordAction[] {
  return app.metadata
    .getModuleNames({ filter: 'visible' })
    .filter((module) => !MODULES_WITHOUT_ENTRY.includes(module))
    .flatMap((module) => {
      const create: RecordAction = {
        name: `create-${module}-record`,
        types: ['right-menu-list'],
        modules: ['Search'],
        rank: 40,
        iconModule: module,
        ...(module === 'Emails' ? writeMail : createIn(module)),
      };
      return module === 'Emails' ? [create, archiveMail] : create;
    });
}

const writeMail: Partial<RecordAction> = {
  label: 'LBL_MOBILE_EMAIL_COMPOSE',
  stateHandlers: { isVisible: () => app.acl.hasAccess('create', 'Emails') },
  handler: () => sendEmailAction(),
};

function createIn(module: string): Partial<RecordAction> {
  const name = app.lang.getModuleName(module);
  return {
    label:
      app.lang.getModString(`LNK_NEW_${module.toUpperCase().slice(0, -1)}`, module) ??
      app.lang.get('LBL_CREATE_MODULE', module, [name]),
    stateHandlers: { isVisible: () => canCreateModule(module) },
    handler: () => app.controller.navigate(`Search/${module}/create`),
  };
}
