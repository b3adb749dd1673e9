import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { isOn } from '../../framework/utils/is-on';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { RecordSummaryView } from './record-summary-view';

/** The fields for the records that a lead can be converted to. The server stores the company's name as plain text. */
const RESULTS = [
  { name: 'contact_name', module: 'Contacts', id_name: 'contact_id' },
  { name: 'account_name', module: 'Accounts', id_name: 'account_id' },
  { name: 'converted_opp_name', module: 'Opportunities', id_name: 'opportunity_id' },
];

/** The fields of a lead. If the lead was converted, they link to the resulting records. */
export class LeadsRecordSummaryView extends RecordSummaryView {
  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    if (this.model) this.listenTo(this.model, 'change:converted', this.setActiveForm);
  }

  override getDisplayFields(): ViewField[] {
    const fields = super.getDisplayFields();
    if (!isOn(this.model?.get('converted'))) return fields;
    const results = RESULTS.filter(({ id_name }) => this.model?.get(id_name)).map((field) => ({
      ...field,
      type: 'relate',
      label: app.lang.getModuleName(field.module),
    }));
    return [...results, ...fields.filter(({ name }) => !results.some((result) => result.name === name))];
  }
}
