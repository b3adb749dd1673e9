import { mapValues, pickBy } from 'lodash-es';
import type { FieldGroups } from '../../framework/records/record-addresses';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { getVisibleFields } from './conditions';

/** The fields of each address that can be used to locate a record, based on the view's address fields. */
export function getAddressFieldsGroups(view: ActionView, record: TarvoBean): FieldGroups {
  const meta = view.modContextData?.[record.module];
  if (!meta?.actions.map) return {};
  const groups = view.addressFieldsGroups ?? meta.addressFieldsGroups;
  const visible = mapValues(groups, (fields) => getVisibleFields(view, record, fields));
  return pickBy(visible, (fields) => fields.length > 0);
}
