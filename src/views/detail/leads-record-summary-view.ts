import { map } from 'lodash-es';
import { awaitAnswer } from '../../framework/api/await-answer';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { FROM_SERVER } from '../../framework/records/model';
import { isOn } from '../../framework/utils/is-on';
import { membersOf } from '../../framework/utils/members';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { RecordSummaryView } from './record-summary-view';

/** The server only sends the id of the account. The lead's own company can be another one. */
const ACCOUNT = { name: 'converted_account_name', module: 'Accounts', id_name: 'account_id' };
const COMPANY = 'account_name';

/** The fields for the records that a lead can be converted to. */
const RESULTS = [
  { name: 'contact_name', module: 'Contacts', id_name: 'contact_id' },
  ACCOUNT,
  { name: 'converted_opp_name', module: 'Opportunities', id_name: 'opportunity_id' },
];

/** The fields of a lead. If the lead was converted, they link to the resulting records. */
export class LeadsRecordSummaryView extends RecordSummaryView {
  /** The id of the account whose name the app has asked for. */
  #namedId?: unknown;

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    if (!this.model) return;
    const deciding = ['converted', ACCOUNT.name, ...map(RESULTS, 'id_name')];
    this.listenTo(this.model, deciding.map((name) => `change:${name}`).join(' '), this.setActiveForm);
    this.listenTo(this.model, 'sync change:account_id', this.#nameAccount);
  }

  async #nameAccount(): Promise<void> {
    const { converted, account_id: id } = this.model?.attributes ?? {};
    if (!isOn(converted) || !id || id === this.#namedId) return;
    this.#namedId = id;
    try {
      const account = await awaitAnswer((callbacks) =>
        app.api.records('read', ACCOUNT.module, { id }, { fields: 'name' }, callbacks),
      );
      if (id === this.#namedId) this.model?.set({ [ACCOUNT.name]: membersOf(account).name }, FROM_SERVER);
    } catch {
      // The user may not be allowed to see it. Then the lead only shows its company.
      this.#namedId = undefined;
    }
  }

  override getDisplayFields(): ViewField[] {
    const fields = super.getDisplayFields();
    const { model } = this;
    if (!isOn(model?.get('converted'))) return fields;
    const results = RESULTS.filter(({ id_name }) => model?.get(id_name))
      .filter((field) => field !== ACCOUNT || model?.get(ACCOUNT.name))
      .map((field) => ({ ...field, type: 'relate', label: app.lang.getModuleName(field.module) }));
    const shown = results.map(({ name }) => (name === ACCOUNT.name ? COMPANY : name));
    return [...results, ...fields.filter(({ name = '' }) => !shown.includes(name))];
  }
}
