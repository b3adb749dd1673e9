/*
 * Builds the table rows for copying linked documents to cloud drives, one row per provider for a
 * single document and one for a whole list. The rows are created when the module loads, but
 * labels, dashboards and the copying code are looked up only when a row's functions run. Both
 * kinds of handler end in copyDocuments, with the linked record as owner.
 */
import { type CloudDriveProvider, CloudDriveProviders } from '../../app/dashboards/cloud-drive-providers';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { ActionRow } from './action-table';

/** Actions that copy a record's documents to its folder, one for each cloud drive on the record's dashboards. */
function buildRows(
  place: string,
  buildRow: (provider: CloudDriveProvider) => Partial<ActionRow>,
): ActionRow[] {
  // The provider's own part is spread last, so it replaces the empty name and adds the label and
  // handler.
  return Object.values(CloudDriveProviders).map((provider) => ({
    name: '',
    types: [place],
    modules: ['Documents'],
    behindLink: true,
    iconKey: 'actions.convert',
    stateHandlers: { isVisible: (_view, { link }) => showsDrive(link?.bean.module, provider) },
    ...buildRow(provider),
  }));
}

export const copyDocumentActions = buildRows('context-menu', (provider) => ({
  name: `sync-one-document-to-${provider}`,
  // The label is read when the action is built, not here: getLabel is a constant declared further
  // down and can't be used while the rows are being created.
  describe: () => ({ label: getLabel(`LBL_SYNC_TO_${provider.toUpperCase()}_BUTTON_LABEL`) }),
  handler: (_view: ActionView, document: TarvoBean) => copyDocuments(provider, document.link?.bean, document),
}));

export const copyAllDocumentsActions = buildRows('right-menu-list', (provider) => ({
  name: `sync-all-documents-to-${provider}`,
  isOnlineOnly: true,
  // For google, the key becomes LBL_SYNC_ALL_TO_GOOGLE_BUTTON_LABEL.
  describe: () => ({ label: getLabel(`LBL_SYNC_ALL_TO_${provider.toUpperCase()}_BUTTON_LABEL`) }),
  handler: (_view: ActionView, documents: BeanCollection) =>
    copyDocuments(provider, documents.link?.bean, documents),
}));

const getLabel = (label: string): string => app.lang.get(label, 'Documents');

/**
 * One matching dashlet on any detail dashboard of the module is enough. Documents that aren't
 * reached through a link have no module here, so they get no drive.
 */
function showsDrive(module: string | undefined, provider: CloudDriveProvider): boolean {
  const { dashboards } = app.tarvo;
  if (!module) return false;
  return dashboards
    .getDashboards({ type: 'detail', module })
    .some(({ id }) => dashboards.getDashboardDashlets(id).some(({ view }) => view.drive_type === provider));
}

/**
 * Takes one document or a whole collection and hands it on unchanged. Nothing is copied without an
 * owner, or if loading the dashlets area yields nothing.
 */
async function copyDocuments(
  provider: CloudDriveProvider,
  owner: { module: string; id?: string } | undefined,
  subject: TarvoBean | BeanCollection,
): Promise<void> {
  if (!owner) return;
  const area = await app.areas.loadForUser('dashlets');
  await area?.copyDocuments(provider, owner, subject);
}
