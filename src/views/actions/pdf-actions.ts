import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { shouldUseKorvelEmailClient } from './email-participants';

/**
 * Actions that create a PDF of a record, to save or to send by e-mail. One for each of the server's templates for the
 * module.
 */
export function buildPdfActions({ module }: TarvoBean | BeanCollection): RecordAction[] {
  const common = { types: ['right-menu-detail'], isOnlineOnly: true, rank: 12345 };
  const templates = membersOf(app.cache.get('modulePdfTemplates'))[module];
  if (!Array.isArray(templates)) return [];
  return templates.flatMap((template) => {
    const { id, name: pdfTemplateName } = membersOf(template);
    const label = (key: string) => app.lang.get(key, undefined, { pdfTemplateName });
    const run = (way: 'downloadPdf' | 'mailPdf') => async (_card: ActionView, record: TarvoBean) => {
      const area = await app.areas.loadForUser('recordPdfs');
      await area?.[way](record, String(id));
    };
    return [
      {
        ...common,
        name: `pdf-download-${id}`,
        label: label('LBL_MOBILE_PDF_DOWNLOAD'),
        iconKey: 'menu.download-pdf',
        handler: run('downloadPdf'),
      },
      {
        ...common,
        name: `pdf-email-${id}`,
        label: label('LBL_MOBILE_PDF_EMAIL'),
        iconKey: 'actions.email',
        stateHandlers: { isVisible: shouldUseKorvelEmailClient },
        handler: run('mailPdf'),
      },
    ];
  });
}
