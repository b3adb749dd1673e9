import { isString, omit, pickBy, uniqueId } from 'lodash-es';
import { showLastingAlert } from '../../app/errors/lasting-alert';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { isTextType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { Draft } from './drafts';

/** The labels of the fields in which the user has written one of these values. A removed field no longer has a label. */
export function labelTexts(record: TarvoBean, values: Attributes, before: Attributes = {}): Draft['labels'] {
  const texts = pickBy(values, (value, name) => isString(value) && value.trim() && value !== before[name]);
  return Object.fromEntries(
    Object.keys(texts).flatMap((name) => {
      const field = record.getFieldDefinition(name);
      const isWritten = isTextType(field?.type) && canWrite(record, name);
      return field && isWritten ? [[name, getFieldLabel(field, record.module)]] : [];
    }),
  );
}

/**
 * While the user writes in a field, an administrator can remove it, let a formula set it from now on, or close it to the
 * user. Shows these texts, so that the user can copy them, and returns the draft without them.
 */
export function handOutLostTexts(record: TarvoBean, draft: Draft): Draft {
  const { labels, values, before } = draft;
  const lost = Object.keys(labels).filter((name) => !canWrite(record, name));
  if (!lost.length) return draft;
  showLastingAlert(uniqueId('lost_texts_'), {
    messages: app.lang.get('ERR_OFFLINE_SYNC_NO_PLACE'),
    list: lost.map((name) => `${labels[name]}: ${values[name]}`),
    isForCopying: true,
    readingTime: Infinity,
  });
  return { ...draft, values: omit(values, lost), before: omit(before, lost) };
}

function canWrite(record: TarvoBean, name: string): boolean {
  const field = record.getFieldDefinition(name);
  return Boolean(field) && !isCalculatedByServer(field) && app.acl.hasAccessToModel('edit', record, name);
}
