import { isEmpty, isEqual, mapValues, omit, pick, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import { type Population, readPopulateList } from '../../framework/records/populate-list';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { fillNewRecord } from '../edit/new-record';
import { TakenValues } from '../edit/taken-values';
import { type ConversionModule, createFromLead, getDependentModules, readMapped } from './conversion-modules';

/** The new record of a module among those to choose from. The plan works out its values. */
const NEW: Attributes = {};

/** What a step depends on: the records that are chosen in other steps, and the values that its new record takes from them. */
interface Basis {
  records: (string | null)[];
  values: Attributes;
}

/** What the user has entered for a new record. */
interface Entered {
  /** The values that differ from those that the app had proposed. */
  values: Attributes;
  /** The values that came from other steps at that time. Line items have them, too. */
  taken: Attributes;
  /** What the form has taken from the account that was chosen in it, such as the address. */
  ofAccount?: { id: unknown; values: Attributes };
}

interface PlannedStep {
  /** The records to choose from. Missing until the server was asked for them. */
  offers?: Attributes[];
  /** The index of the chosen one. */
  chosen?: number;
  /** The user has made this choice, and not the app. */
  isDecided?: boolean;
  basis: Basis;
  entered?: Entered;
}

/** A plan as plain data. */
export interface PlanData {
  /** The lead as the plan was made for it. */
  lead?: Attributes;
  steps: Record<string, PlannedStep>;
  /** The module of the current step. */
  current?: string;
  /** Requests without a response. The server may have carried out one of them. */
  sent: Attributes[];
}

/**
 * What the conversion of a lead will do: for each module, it uses an existing record, creates one, or does nothing. What the
 * app proposes follows from the lead and from the choices in other steps. What the user has entered stays.
 */
export class ConversionPlan {
  readonly modules: ConversionModule[];
  /** The lead as the server has it. */
  lead: TarvoBean;
  #data: PlanData;

  constructor(modules: ConversionModule[], lead: TarvoBean, data: PlanData = { steps: {}, sent: [] }) {
    this.modules = modules;
    this.lead = lead;
    this.#data = data;
  }

  get data(): PlanData {
    return { ...this.#data, lead: copyAttributes(this.lead.attributes) };
  }

  get currentIndex(): number {
    return Math.max(
      0,
      this.modules.findIndex(({ module }) => module === this.#data.current),
    );
  }

  set currentIndex(index: number) {
    this.#data = { ...this.#data, current: this.modules[index]?.module };
  }

  get sent(): Attributes[] {
    return this.#data.sent;
  }

  set sent(sent: Attributes[]) {
    this.#data = { ...this.#data, sent };
  }

  // Choices

  /** The records to choose from. None if they belonged to another choice in an earlier step. */
  getOffers(module: string): TarvoBean[] {
    const offers = this.#isOutdated(module) ? [] : (this.#data.steps[module]?.offers ?? []);
    return offers.map((offer) => this.#toRecord(module, offer));
  }

  /** The index of the chosen record among the offers. */
  getChoice(module: string): number | undefined {
    return this.#isOutdated(module) ? undefined : this.#data.steps[module]?.chosen;
  }

  getChosen(module: string): TarvoBean | undefined {
    return this.getOffers(module)[this.getChoice(module) ?? -1];
  }

  /** The step has nothing to choose from yet, or other records than those that now belong there. */
  isDue(module: string): boolean {
    return !this.#data.steps[module]?.offers || this.#isOutdated(module);
  }

  /** Another step has to come first. */
  isBlocked(module: string): boolean {
    return this.#getNeeded(module).some((needed) => !this.getChosen(needed));
  }

  /** Offers records of the server. */
  offer(module: string, offers: Attributes[]): void {
    this.#change(module, { offers, chosen: undefined, isDecided: false });
  }

  /** The app chooses the new record, as long as the user doesn't decide. */
  propose(module: string): void {
    this.#change(module, { offers: [NEW], chosen: 0, isDecided: false });
  }

  /** The user has chosen one of the records on offer, or none. */
  choose(module: string, chosen?: number): void {
    this.#change(module, { chosen, isDecided: true });
  }

  /** The user has chosen an existing record elsewhere. */
  take(module: string, record: Attributes): void {
    this.#change(module, { offers: [record], chosen: 0, isDecided: true });
  }

  /** The server no longer has these records. */
  remove(records: TarvoBean[]): void {
    for (const { module } of records) this.#change(module, { offers: undefined, chosen: undefined });
  }

  /**
   * The user has filled in the form of the new record. An account that they have chosen there is their choice in the step for
   * accounts, too. Returns it if it is another one than before.
   */
  enter(module: string, record: TarvoBean): { module: string; id: string } | undefined {
    const { attributes } = record;
    const hasAccount = this.#belongsToAccount(module);
    const given = hasAccount ? TakenValues.of(record).getGiven(listFromAccount(record)) : undefined;
    const proposal = copyAttributes(this.#propose(module).attributes);
    const own = copyAttributes({ ...attributes, ...given?.before });
    const values = pickBy(own, (value, name) => !isEqual(value, proposal[name]));
    const entered = {
      values: hasAccount ? omit(values, 'account_id', 'account_name') : values,
      taken: this.#getTaken(module),
      ofAccount: given && { id: attributes.account_id || '', values: given.values },
    };
    this.#change(module, { offers: [NEW], chosen: 0, isDecided: true, entered });
    const { account_id, account_name: name } = attributes;
    if (!hasAccount || (account_id || '') === (proposal.account_id || '')) return undefined;
    const account = { module: 'Accounts', id: String(account_id || '') };
    if (account.id) this.take('Accounts', { id: account.id, name });
    else this.choose('Accounts');
    return account.id ? account : undefined;
  }

  #change(module: string, change: Partial<PlannedStep>): void {
    const { steps } = this.#data;
    const step = { ...steps[module], ...change, basis: this.#getBasis(module) };
    this.#data = { ...this.#data, steps: { ...steps, [module]: step } };
  }

  // What follows from other choices

  /** What the user has entered doesn't depend on other steps. Existing records do: another account has other deals. */
  #isOutdated(module: string): boolean {
    const { offers = [], basis, isDecided } = this.#data.steps[module] ?? {};
    if (!basis || (isDecided && offers[0] && !offers[0].id)) return false;
    const now = this.#getBasis(module);
    return isDecided ? !isEqual(now.records, basis.records) : !isEqual(now, basis);
  }

  #getBasis(module: string): Basis {
    const isNeeded = (each: string) => each !== module && getDependentModules(this.modules, each).has(module);
    const needed = this.modules.filter((each) => isNeeded(each.module));
    const records = needed.map((each) => {
      const choice = this.#getOwnChoice(each.module);
      return choice ? String(choice.id ?? '') : null;
    });
    return { records, values: this.#getTaken(module) };
  }

  /** The step's choice, even if it no longer fits those in other steps. */
  #getOwnChoice(module: string): Attributes | undefined {
    const { offers = [], chosen = -1 } = this.#data.steps[module] ?? {};
    return offers[chosen];
  }

  /** The modules in which a record has to be chosen first. */
  #getNeeded(module: string): string[] {
    const { dependentModules = {} } = this.#getEntry(module);
    return this.modules.map((each) => each.module).filter((each) => each in dependentModules);
  }

  #getEntry(module: string): ConversionModule {
    return this.modules.find((each) => each.module === module) ?? { module };
  }

  // New records

  /** The module's new record, as the conversion would create it. `above` are the steps that wait for its values. */
  getNewRecord(module: string, above: string[] = []): TarvoBean {
    const record = this.#propose(module, above);
    const { values, taken, ofAccount } = this.#data.steps[module]?.entered ?? {};
    if (values) record.set(copyAttributes(values));
    if (ofAccount && ofAccount.id === (record.get('account_id') || '')) {
      const populations = readPopulateList(Object.keys(ofAccount.values));
      record.set(TakenValues.of(record).pick(ofAccount.values, populations));
    }
    if (taken) passOn(record, taken);
    return record;
  }

  /** The new record with what the app fills in. */
  #propose(module: string, above: string[] = []): TarvoBean {
    const record = createFromLead(this.#getEntry(module), this.lead);
    fillNewRecord(record);
    const account = this.#belongsToAccount(module) ? this.#getOwnChoice('Accounts') : undefined;
    if (account?.id) record.set({ account_id: account.id, account_name: account.name });
    record.set(this.#getTaken(module, above));
    return record;
  }

  /** The values that the new record takes over from the records of other steps. */
  #getTaken(module: string, above: string[] = []): Attributes {
    const { dependentModules = {} } = this.#getEntry(module);
    const sources = this.#getNeeded(module).filter((needed) => !above.includes(needed));
    const values = sources.map((needed) => {
      const choice = this.#getOwnChoice(needed);
      const source = choice && this.#toRecord(needed, choice, [...above, module]);
      return source && readMapped(source, dependentModules[needed]?.fieldMapping);
    });
    return Object.assign({}, ...values);
  }

  #toRecord(module: string, offer: Attributes, above?: string[]): TarvoBean {
    return offer.id ? app.data.createBean(module, copyAttributes(offer)) : this.getNewRecord(module, above);
  }

  #belongsToAccount(module: string): boolean {
    const isPlanned = this.modules.some((each) => each.module === 'Accounts');
    const field = app.metadata.getField({ module, name: 'account_id' });
    return module !== 'Accounts' && isPlanned && Boolean(field);
  }

  // The conversion

  /** The modules that still need a record: the required ones, and those that the records of other steps belong to. */
  getMissing(): ConversionModule[] {
    const chosen = this.modules.filter(({ module }) => this.getChosen(module));
    const needed = new Set(chosen.flatMap(({ module }) => this.#getNeeded(module)));
    return this.modules.filter(
      (each) => !chosen.includes(each) && (each.required || needed.has(each.module)),
    );
  }

  get canConvert(): boolean {
    return !this.getMissing().length && this.modules.some(({ module }) => this.getChosen(module));
  }

  /** What the user has entered for a new record, even if they have chosen another one since. */
  getEntered(module: string): Attributes {
    const record = app.data.createBean(module);
    // A form also sets other fields.
    const isOpen = (_value: unknown, name: string) => app.acl.hasAccessToModel('edit', record, name);
    return pickBy(this.#data.steps[module]?.entered?.values, isOpen);
  }

  /** The records for which the user has entered something, but which the conversion wouldn't create. */
  getLeftOut(): TarvoBean[] {
    const modules = this.modules.map(({ module }) => module);
    const isLeftOut = (module: string) =>
      !isEmpty(this.getEntered(module)) && !this.getChosen(module)?.isNew();
    return modules.filter(isLeftOut).map((module) => this.getNewRecord(module));
  }

  /** Whether there is anything that the user wouldn't find if they began again. */
  get hasBegun(): boolean {
    const steps = Object.values(this.#data.steps);
    return this.sent.length > 0 || steps.some(({ isDecided, entered }) => isDecided || entered);
  }

  /** The chosen records that the server has already. */
  getExisting(): TarvoBean[] {
    return this.modules.flatMap(({ module }) => this.getChosen(module) ?? []).filter(({ id }) => id);
  }

  /** The records as the server expects them. An existing one is only named: the app may know it only in part. */
  describeRecords(): Attributes {
    const chosen = this.modules.flatMap(({ module }) => {
      const record = this.getChosen(module);
      return record ? [[module, record.isNew() ? describeNewRecord(record) : pick(record, 'id')]] : [];
    });
    // The same after a restart of the app.
    return JSON.parse(JSON.stringify(Object.fromEntries(chosen)));
  }
}

export function describeNewRecord(record: TarvoBean): Attributes {
  return app.data.getEditableFields(record, Object.keys(record.attributes));
}

/** The fields that a form fills from the account that the user chooses in it. */
function listFromAccount(record: TarvoBean): Population[] {
  const fields = record.fieldsOfType('relate').filter(({ id_name }) => id_name === 'account_id');
  return fields.flatMap(({ populate_list }) => readPopulateList(populate_list));
}

/** Line items that were entered with the new record took these values over from it, and follow it. */
function passOn(record: TarvoBean, former: Attributes): void {
  for (const { name } of record.fieldsOfType('link')) {
    const link = membersOf(record.get(name));
    if (!Array.isArray(link.create)) continue;
    const create = link.create.map(membersOf).map((item) => {
      const taken = pickBy(former, (value, each) => isEqual(item[each], value));
      return { ...item, ...mapValues(taken, (_value, each) => record.get(each)) };
    });
    record.set({ [name]: { ...link, create } });
  }
}
