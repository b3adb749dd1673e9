import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type PickOptions, pick } from '../../ui/pick';
import { getCurrentField } from './current-field';
import type { TarvoField } from './tarvo-field';

/** Lets the user choose several records for a field, which has to implement `enterChosen`. */
export async function pickSeveral(field: TarvoField, options: PickOptions): Promise<void> {
  const take = (records: TarvoBean[]) => (getCurrentField(field) ?? field).enterChosen?.(records);
  await pick({ multiselect: true, take, ...options });
}
