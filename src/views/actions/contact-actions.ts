import { UrlField } from '../../fields/url/url-field';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { choose } from '../../plugins/choices';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { getVisibleFields } from './conditions';
import { getMailChoices, sendEmailAction } from './email-participants';

/** Purposes of fields. */
type FieldUse = 'phoneFields' | 'urlFields' | 'emailFields';

/** Formats that a value must match to be usable. */
const PATTERNS: Partial<Record<FieldUse, RegExp>> = { urlFields: UrlField.regexp };

/** The fields with this purpose that the user can see. Only includes the view's own fields. */
function getFields(view: ActionView, record: TarvoBean, use: FieldUse): FieldDefinition[] {
  return getVisibleFields(view, record, view.modContextData?.[record.module]?.[use] ?? []);
}

function getValues(view: ActionView, record: TarvoBean, use: FieldUse): Record<string, unknown>[] {
  return record.getFieldsDataArray(getFields(view, record, use), PATTERNS[use]);
}

/** A state handler for actions that need such a field. They are enabled if one of the fields has a value. */
export function needsValue(use: FieldUse): RecordAction['stateHandlers'] {
  return {
    isVisible: (view, record) => getFields(view, record, use).length,
    isEnabled: (view, record) => getValues(view, record, use).length,
    isMultipleChoice: (view, record) => getValues(view, record, use).length > 1,
  };
}

/** The same for actions that need a valid e-mail address. */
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

/** Opens a new e-mail to the record. If it has several addresses, the user chooses one. */
export async function mailRecord(_view: ActionView, record: TarvoBean): Promise<void> {
  const choices = getMailChoices(record.attributes);
  const addresses = choices.map(({ email }) => email);
  const chosen = await choose(addresses, { title: 'LBL_MOBILE_CHOOSE_RECIPIENT' });
  const emailIndex = choices.find(({ email }) => email === chosen)?.emailIndex;
  if (emailIndex !== undefined) sendEmailAction(record, { emailIndex });
}
