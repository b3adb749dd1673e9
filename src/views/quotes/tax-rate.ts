import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';

/** Reads the first tax rate, which a new quote starts with. Tells the user if that fails. */
export async function readFirstTaxRate(): Promise<Attributes> {
  const rates = await app.data.createBeanCollection('TaxRates').fetchAsync({
    fields: ['name', 'value'],
    filter: [{ status: { $in: ['Active'] } }],
    params: { order_by: 'list_order:asc' },
    limit: 1,
    backgroundSync: true,
    error: () => {
      const messages = app.lang.get('LBL_ACTION_FIELD_CALC_ERROR');
      app.alert.show('ajax_load_error', { level: 'warning', messages, autoClose: true, closeable: true });
    },
  });
  const rate = rates.at(0);
  return rate
    ? { taxrate_id: rate.id, taxrate_name: rate.get('name'), taxrate_value: rate.get('value') }
    : {};
}
