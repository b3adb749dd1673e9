import { app } from '../framework/app';
import type { Bean } from '../framework/records/bean';
import { getRecordName } from '../framework/records/record-names';
import { buildWebPageUrl } from '../framework/utils/urls';

/** Data to share with another app or person. */
export interface ShareData {
  url?: string;
  subject?: string;
  body?: string;
  /** The label of the share button. */
  shareLabel?: string;
}

/** A record's link with a subject and a text. */
export function buildShareData(record: Bean): ShareData {
  const details = {
    url: buildWebPageUrl(app.router.buildRoute(record.module, record.id), { isDesktop: false }),
    appId: app.config.brandName,
    module: app.lang.getModuleName(record.module),
    name: getRecordName(record),
  };
  return {
    ...details,
    subject: app.lang.get('TPL_RECORD_SHARE_SUBJECT', undefined, details),
    body: app.lang.get('TPL_RECORD_SHARE_BODY', undefined, details),
  };
}
