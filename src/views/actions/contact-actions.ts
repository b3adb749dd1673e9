import { UrlField } from '../../fields/url/url-field';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { choose } from '../../plugins/choices';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { getMailChoices, sendEmailAction } from './email-participants';

/** What fields can be good for. */
type FieldUse = 'phoneFields' | 'urlFields' | 'emailFields';

/** What a value must look like to be of use. */
const PATTERNS: Partial<Record<FieldUse, RegExp>> = { urlFields: UrlField.regexp };

/** The fields of one use that the user may read; only those that the view's data names count. */
function getFields(view: ActionView, record: TarvoBean, use: FieldUse): FieldDefinition[] {
  return record.getAccessibleFields(view.modContextData?.[record.module]?.[use] ?? []);
}

function getValues(view: ActionView, record: TarvoBean, use: FieldUse): Record<string, unknown>[] {
  return record.getFieldsDataArray(getFields(view, record, use), PATTERNS[use]);
}

/** An action for records with such fields, which is possible when one of them has a value. */
export function needsValue(use: FieldUse): RecordAction['stateHandlers'] {
  return {
    isVisible: (view, record) => getFields(view, record, use).length,
    isEnabled: (view, record) => getValues(view, record, use).length,
    isMultipleChoice: (view, record) => getValues(view, record, use).length > 1,
  };
}

/** The same for an address to which mail may go. */
export const needsMailAddress: RecordAction['stateHandlers'] = {
  isVisible: (view, record) => getFields(view, record, 'emailFields').length,
  isEnabled: (view, record) => record.hasActiveEmail(getFields(view, record, 'emailFields')),
};

export function callRecord(view: ActionView, record: TarvoBean): void {
  app.deviceServices.callPhone(getValues(view, record, 'phoneFields'), { model: record });
}

export function textRecord(view: ActionView, record: TarvoBean): void {
  app.deviceServices.sendSms(getValues(view, record, 'phoneFields'));
}

export function openLink(view: ActionView, record: TarvoBean): void {
  app.deviceServices.openUrl(getValues(view, record, 'urlFields'), { encode: true });
}

/** Opens a mail to the record. The user chooses among several addresses. */
export async function mailRecord(_view: ActionView, record: TarvoBean): Promise<void> {
  const choices = getMailChoices(record.attributes);
  const addresses = choices.map(({ email }) => email);
  const chosen = await choose(addresses, { title: 'LBL_MOBILE_CHOOSE_RECIPIENT' });
  const emailIndex = choices.find(({ email }) => email === chosen)?.emailIndex;
  if (emailIndex !== undefined) sendEmailAction(record, { emailIndex });
}
