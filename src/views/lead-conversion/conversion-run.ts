import { isEqual } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { nameInSentence } from '../../app/utils/names-in-sentences';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { sendWaitingChanges } from '../../offline/send-waiting-changes';
import { type LogRow, SyncActions } from '../../offline/sql/log-row';
import type { ConversionPlan } from './conversion-plan';

export const CONVERTED = 'Converted';

/** Who has converted the lead. The user may have changed something since. */
export type Converter = 'user' | 'user before the last changes' | 'colleague';

/** What happens to the lead's activities. */
export type ActivitiesWish = 'move' | 'donothing';

/** Carries out a plan, and only once. */
export class ConversionRun {
  readonly #plan: ConversionPlan;

  constructor(plan: ConversionPlan) {
    this.#plan = plan;
  }

  /** Returns who has converted the lead. Undefined if the user has to look at the plan again, and has been told why. */
  async run(wish: ActivitiesWish): Promise<Converter | undefined> {
    const plan = this.#plan;
    if (!(await this.#sendChanges())) {
      const messages = app.lang.get('ERR_MOBILE_CONVERSION_WAITS');
      app.alert.show('conversion_waits', { level: 'warning', messages, autoClose: true });
      return undefined;
    }
    const lead = await readRecord(plan.lead);
    if (lead.status === CONVERTED) return this.findConverter(lead, wish);
    // A colleague may have corrected it while the user was choosing.
    plan.lead = app.data.createBean('Leads', lead);
    const deleted = await takeDeletedLinks(plan.getExisting(), tellOfLostChoice);
    plan.remove(deleted);
    return deleted.length ? undefined : this.#send(wish);
  }

  /** The server knows neither what has been changed about the lead without a connection, nor the records created then. */
  #sendChanges(): Promise<boolean> {
    const { lead } = this.#plan;
    const chosen = this.#plan.getExisting().map(({ id }) => id);
    const namesLead = ({ _tx_bean_id, _tx_related_id, _tx_updated_fields }: LogRow) =>
      JSON.stringify([_tx_bean_id, _tx_related_id, _tx_updated_fields]).includes(String(lead.id));
    const createsChosen = ({ _tx_action, _tx_bean_id }: LogRow) =>
      _tx_action === SyncActions.CREATE && chosen.includes(_tx_bean_id);
    return sendWaitingChanges((row) => namesLead(row) || createsChosen(row));
  }

  /**
   * A request for a converted lead would create the records twice. Another user may have converted it in the meantime,
   * or this user with a request whose response got lost.
   */
  async findConverter({ contact_id }: Attributes, wish?: ActivitiesWish): Promise<Converter> {
    const { sent } = this.#plan;
    const isOwn = sent.length > 0 && (await this.#hasBecome(String(contact_id ?? '')));
    if (!isOwn) return 'colleague';
    const request = { ...sent.at(-1), ...this.#describe(wish) };
    return sent.every((each) => isEqual(each, request)) ? 'user' : 'user before the last changes';
  }

  /** Whether the user has chosen this contact for the lead, or created it. */
  async #hasBecome(id: string): Promise<boolean> {
    if (id === (this.#plan.getChosen('Contacts')?.id ?? '')) return true;
    if (!id) return false;
    try {
      const { created_by } = await readRecord({ module: 'Contacts', id }, ['created_by']);
      return created_by === app.user.get('id');
    } catch (error) {
      // The user may see the contacts that they create.
      if (error instanceof HttpError && error.isOutOfReach) return false;
      throw error;
    }
  }

  #describe(wish?: ActivitiesWish): Attributes {
    return { modules: this.#plan.describeRecords(), ...(wish && { transfer_activities_action: wish }) };
  }

  async #send(wish: ActivitiesWish): Promise<Converter> {
    const plan = this.#plan;
    const { module, id } = plan.lead;
    const url = app.api.buildURL(module, 'convert', { id });
    const request = this.#describe(wish);
    const { sent } = plan;
    plan.sent = [...sent, request];
    // If the app is closed now, the answer is lost.
    await app.drafts?.write();
    try {
      await app.api.callAsync('create', url, request, { ignoresAnswer: true });
      return 'user';
    } catch (error) {
      const isConflict = error instanceof HttpError && error.isConflict;
      const isRefused = error instanceof HttpError && error.isRefusal && !isConflict;
      if (isRefused) plan.sent = sent;
      // If the connection has sent the request twice and only the second answer arrived, the records exist already.
      const lead = isConflict ? await readRecord(plan.lead) : {};
      if (lead.status !== CONVERTED) throw error;
      return this.findConverter(lead, wish);
    }
  }
}

/** The user can choose another record at once, so this doesn't stay until they have closed it. */
function tellOfLostChoice(record: Bean): void {
  const names = { module: app.lang.getModuleName(record.module), name: nameInSentence(record) };
  const messages = app.lang.get('WARN_MOBILE_LINK_LOST', undefined, names);
  app.alert.show(`lost_choice_${record.id}`, { level: 'warning', messages, autoClose: true });
}

/** Reads a record from the server, and not from the device. */
export async function readRecord(
  { module, id }: Pick<TarvoBean, 'module' | 'id'>,
  fields?: string[],
): Promise<Attributes> {
  const url = app.api.buildURL(module, undefined, { id }, fields && { fields: fields.join() });
  return membersOf(await app.api.callAsync('read', url));
}
