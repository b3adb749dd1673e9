import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { AreaModule } from '../../ui/areas/area';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { ActionRow } from './action-table';

type EnvelopeAction = keyof AreaModule<'dashlets'>['envelopeActions'];

/** An action on the screen of an envelope. If it has a status, it is only offered for envelopes with that status. */
function defineAction(name: EnvelopeAction, row: Partial<ActionRow>, status?: string): ActionRow {
  return {
    name,
    types: ['right-menu-detail'],
    modules: ['DocuSignEnvelopes'],
    isOnlineOnly: true,
    stateHandlers: {
      isVisible: (_card, envelope) =>
        app.supportedFeatures.docuSignEnabled && (!status || envelope.get('status') === status),
    },
    async handler(card: ActionView, envelope: TarvoBean) {
      const area = await app.areas.loadForUser('dashlets');
      await area?.envelopeActions[name](card, envelope);
    },
    ...row,
  };
}

const getLabel = (key: string) => () => ({ label: app.lang.get(key, 'DocuSignEnvelopes') });

/** Sends a document of a record to be signed. */
export const signDocumentAction: ActionRow = {
  name: 'sign-document',
  types: ['context-menu', 'right-menu-detail'],
  modules: ['Documents'],
  behindLink: true,
  rank: 100,
  label: 'LBL_SEND_TO_DOCUSIGN',
  iconKey: 'actions.email',
  isOnlineOnly: true,
  stateHandlers: { isVisible: () => app.supportedFeatures.docuSignEnabled },
  async handler(_view: ActionView, document: TarvoBean) {
    const area = await app.areas.loadForUser('dashlets');
    await area?.signDocument(document);
  },
};

export const signatureActions: ActionRow[] = [
  defineAction(
    'resend-envelope',
    { rank: 0, describe: getLabel('LBL_RESEND_BUTTON_LABEL'), iconKey: 'actions.send' },
    'sent',
  ),
  defineAction('fetch-envelope', {
    rank: 1,
    describe: getLabel('LBL_FETCH_ENVELOPE_BUTTON_LABEL'),
    iconKey: 'actions.refresh',
  }),
  defineAction(
    'fetch-completed',
    { rank: 2, describe: getLabel('LBL_FETCH_COMPLETED_BUTTON_LABEL'), iconKey: 'actions.refresh' },
    'completed',
  ),
  defineAction('delete-envelope', { rank: 99, label: 'LBL_DELETE', iconKey: 'actions.delete' }),
  signDocumentAction,
  {
    name: 'docusign-create',
    types: ['right-menu-dashboard'],
    describe: getLabel('LBL_NEW_ENVELOPE'),
    iconKey: 'actions.create',
    isQuickAction: true,
    handler: (dashboard: ActionView) => dashboard.createInDashlet?.(),
  },
];
