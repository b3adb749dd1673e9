import type { FieldGroups } from '../../framework/records/record-addresses';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

/** The fields of each address that can be used to locate a record, based on the view's address fields. */
export function getAddressFieldsGroups(view: ActionView, record: TarvoBean): FieldGroups {
  const meta = view.modContextData?.[record.module];
  if (!meta?.actions.map) return {};
  return view.addressFieldsGroups ?? record.getAccessibleFieldsGroups(meta.addressFieldsGroups);
}
