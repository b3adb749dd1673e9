import { isEmpty, isEqual, mapValues, pick, sortBy } from 'lodash-es';
import { tellOfLostRecord } from '../../app/errors/lost-record-alert';
import { addCollectionFieldValidator } from '../../app/utils/collection-validation';
import { getQuotesCollectionComparator, getQuotesQLIFields } from '../../app/utils/quotes';
import { skipPreferredCurrency } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import { followRules } from '../../framework/components/field-states';
import { toViewField } from '../../framework/components/panel-fields';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import type { FieldDefinition, ViewField } from '../../framework/metadata/metadata-types';
import {
  convertAmount,
  isSameCurrency,
  listAmountFields,
  mergeAmounts,
} from '../../framework/records/amounts';
import type { Bean } from '../../framework/records/bean';
import { copyAttributes } from '../../framework/records/bean-changes';
import { isLeftOut } from '../../framework/records/known-values';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER, type SetOptions } from '../../framework/records/model';
import { isSameFieldValue } from '../../framework/records/record-versions';
import type { Conversion, TarvoBean } from '../../framework/records/tarvo-bean';
import { listOf, recordsOf } from '../../framework/utils/members';
import { getFirstPanelFields, getShowableFields } from '../../ui/view-field-lists';
import { followCurrency } from '../edit/follow-currency';
import type { FormParts } from '../edit/form-parts';
import { getUnsavedFields, noteStored, omitSent, type SaveProgress, sendAlong } from '../edit/save-progress';
import { type AwaitedPart, type TakenDraft, TakenValues } from '../edit/taken-values';
import { GroupRules } from './group-rules';

const GROUPS = 'bundles';
const ITEMS = 'product_bundle_items';
const GROUPS_LINK = 'product_bundles';
const PRODUCT = 'product_template_name';

/** The links from a group to its items. */
export type ItemLink = 'products' | 'product_bundle_notes';

const MODULES: Record<ItemLink, string> = {
  products: 'Products',
  product_bundle_notes: 'ProductBundleNotes',
};

/** The entered data of a group, line item or comment that the server doesn't have yet. */
interface RecordDraft extends TakenDraft {
  id?: string;
  /** The id that a new record has if the server already stored it. */
  newId?: string;
  values: Attributes;
  /** The amounts and the currency that the user has changed. Missing for a new record. */
  seen?: Attributes;
  conversion?: Conversion;
  sentAlong?: Attributes[];
}

interface ItemDraft extends RecordDraft {
  link: ItemLink;
  /** The user has moved it to another group. */
  isMoved?: boolean;
  /** Tells the user what is lost if somebody else has deleted it. */
  name?: unknown;
  /** The revenue line item that it was made from. The server doesn't name it in a quote. */
  source?: unknown;
}

interface LineItemsDraft {
  groups: (RecordDraft & { isDefault: boolean; items: ItemDraft[] })[];
  removed: string[];
}

/** The groups of a quote with their line items and comments, while the user edits them. */
export class QuoteLineItems implements FormParts<LineItemsDraft> {
  readonly separateFields = [GROUPS];
  readonly quote: TarvoBean;
  readonly #progress: SaveProgress;
  readonly #removedItems = new Set<TarvoBean>();
  readonly #removedGroups = new Set<TarvoBean>();
  /** Ids of records that the user had removed on a former screen. The server may have them with the new quote. */
  #removedBefore: string[] = [];
  /** New records that were entered again when the quote was loaded, by their former objects. */
  readonly #successors = new WeakMap<TarvoBean, TarvoBean>();
  /** Ids of the line items that were created, changed or moved by a save. */
  readonly #savedItems = new Set<string>();
  readonly #rules = new Map<TarvoBean, GroupRules>();
  #areRulesApplied = false;
  /** The initial content of a new quote: that of the copied quote, or a revenue line item. */
  #beginning?: LineItemsDraft;

  constructor(quote: TarvoBean, progress: SaveProgress) {
    this.quote = quote;
    this.#progress = progress;
  }

  // Content

  get #bundles(): MixedBeanCollection | undefined {
    return this.quote.getRecords(GROUPS);
  }

  /** The groups in the order of the quote. */
  get groups(): TarvoBean[] {
    return sortBy(this.#bundles?.models, getQuotesCollectionComparator());
  }

  getItems(group: TarvoBean): TarvoBean[] {
    return sortBy(group.getRecords(ITEMS)?.models, getQuotesCollectionComparator());
  }

  /**
   * The present object of a group, line item or comment. Loading the quote makes new ones, while a question or a picker
   * for the former one can still be open. Undefined if somebody else has removed it.
   */
  findPresent(record: TarvoBean): TarvoBean | undefined {
    const successor = this.#successors.get(record);
    if (successor) return this.findPresent(successor);
    const { id } = record;
    return this.records.find((each) => each === record || (id !== undefined && each.id === id));
  }

  get products(): TarvoBean[] {
    return this.groups.flatMap((group) => this.getItems(group)).filter(isProduct);
  }

  /** The line items that the server has to add up after a save. Any of them makes it calculate the other totals, too. */
  get itemsToAddUp(): TarvoBean[] {
    const { products } = this;
    const saved = products.filter(({ id, newId }) => this.#savedItems.has(id ?? newId ?? ''));
    return saved.length ? saved : products.slice(0, 1);
  }

  /** The groups, line items and comments. */
  get records(): TarvoBean[] {
    return this.groups.flatMap((group) => [group, ...this.getItems(group)]);
  }

  // Changes

  /**
   * Every quote has one group without a title. Adding it to an existing quote doesn't count as a change by the user.
   */
  ensureDefaultGroup(): TarvoBean {
    const present = this.groups.find((group) => group.get('default_group'));
    const options = this.quote.isNew() ? {} : FROM_SERVER;
    return present ?? this.addGroup({ default_group: true, position: 0 }, options);
  }

  /** The quote's currency. Its rate is that of the former one until the quote is saved. */
  get #currency(): Attributes {
    const { currency_id, base_rate } = this.quote.attributes;
    const isSaved = this.quote.isNew() || isSameCurrency(this.quote.getSynced(), { currency_id });
    return { currency_id, ...(isSaved && { base_rate }) };
  }

  addGroup(
    values: { default_group?: boolean; position?: number; name?: string } = {},
    options: SetOptions = {},
  ): TarvoBean {
    const { groups, quote } = this;
    const position = values.position ?? groups.length;
    const group = app.data.createRelatedBean(quote, null, GROUPS_LINK, {
      _link: GROUPS_LINK,
      default_group: false,
      ...this.#currency,
      ...values,
      position,
    });
    groups.splice(position, 0, group);
    for (const [index, each] of groups.entries()) each.set({ position: index }, { silent: true });
    this.#bundles?.add(skipPreferredCurrency(group), { ...options, at: position });
    return group;
  }

  /** Removes a group, and moves its items to the end of the default group. */
  removeGroup(group: TarvoBean): void {
    const present = this.findPresent(group);
    if (!present) return;
    const home = this.ensureDefaultGroup();
    for (const item of this.getItems(present)) this.#moveItem(item, present, home);
    this.#bundles?.remove(present);
    // If the server's version differs from what the user has removed, the save asks.
    this.#removedGroups.add(group);
  }

  #moveItem(item: TarvoBean, from: TarvoBean, to: TarvoBean): void {
    from.getRecords(ITEMS)?.remove(item);
    app.data.createRelatedBean(to, item, getLink(item), { position: this.#findEnd(to) });
    to.getRecords(ITEMS)?.add(item);
  }

  addItem(group: TarvoBean, link: ItemLink): TarvoBean {
    // Otherwise the server uses the base currency, and so does the form.
    const canEnterCurrency = app.acl.hasAccess('create', 'Products', { field: 'currency_id' });
    const item = app.data.createRelatedBean(group, null, link, {
      _link: link,
      position: this.#findEnd(group),
      ...(link === 'products' && { quote_id: this.quote.id, ...(canEnterCurrency && this.#currency) }),
    });
    group.getRecords(ITEMS)?.add(skipPreferredCurrency(item));
    return item;
  }

  /**
   * The position after the last item. The number of items isn't enough, because one from the middle may have been
   * removed.
   */
  #findEnd(group: TarvoBean): number {
    const last = this.getItems(group).at(-1);
    return last ? Number(last.get('position') ?? 0) + 1 : 0;
  }

  removeItem(item: TarvoBean): void {
    const present = this.findPresent(item);
    if (!present) return;
    for (const group of this.groups) group.getRecords(ITEMS)?.remove(present);
    this.#removedItems.add(item);
  }

  changeCurrency(former: string, currency: string): void {
    followCurrency(this.records, former, currency);
  }

  // Calculation

  /**
   * Applies the server's rules to the present groups and to all their items, until `endRules`. The rules keep the totals
   * up to date.
   */
  applyRules(): void {
    this.#areRulesApplied = true;
    const { groups } = this;
    for (const [group, rules] of this.#rules) {
      if (groups.includes(group)) continue;
      rules.dispose();
      this.#rules.delete(group);
    }
    for (const group of groups) if (!this.#rules.has(group)) this.#rules.set(group, new GroupRules(group));
  }

  getRules(group: TarvoBean): GroupRules | undefined {
    return this.#rules.get(group);
  }

  endRules(): void {
    this.#areRulesApplied = false;
    for (const rules of this.#rules.values()) rules.dispose();
    this.#rules.clear();
  }

  /** Calculates the totals again. Those of the server don't include changes that were made on the device. */
  recalculate(): void {
    for (const item of this.products) {
      item.trigger('change:discount_price', item, item.get('discount_price'), {});
      // The group's rules wait for a change, but the item's own totals may be right already.
      item.trigger('change', item, {});
    }
    // The same is true for the quote's rules.
    for (const group of this.groups) group.trigger('change', group, {});
  }

  // Saving them with the quote

  /** Remembers the initial content. A new quote counts as changed when its content differs from that. */
  noteBeginning(): void {
    this.#beginning = this.getDraft();
  }

  hasChanges(): boolean {
    const isKnown = ({ id, newId }: TarvoBean) => Boolean(id ?? newId);
    if ([...this.#removedItems, ...this.#removedGroups].some(isKnown)) return true;
    if (this.records.some((record) => this.#getTypingFields(record).length)) return true;
    const beginning = JSON.stringify(this.#beginning);
    if (beginning && this.quote.isNew()) return beginning !== JSON.stringify(this.getDraft());
    return this.groups.some((group) => {
      const items = this.getItems(group);
      // The default group is created automatically.
      const isOwn = !group.isNew() || !group.get('default_group') || items.length > 0;
      return (isOwn && isUnsaved(group)) || items.some(isUnsaved);
    });
  }

  discardChanges(): void {
    this.#forgetRemoved();
    const stored = this.quote.getSynced(GROUPS) ?? [];
    this.quote.set({ [GROUPS]: stored }, FROM_SERVER);
    this.noteBeginning();
  }

  #forgetRemoved(): void {
    this.#removedItems.clear();
    this.#removedGroups.clear();
    this.#removedBefore = [];
  }

  // Changes by other users

  hasConflicts(server: Attributes): boolean {
    const theirs = readParts(server[GROUPS]);
    const removed = [...this.#removedItems, ...this.#removedGroups];
    return (
      this.records.some(
        (record) =>
          this.#progress.hasConflicts(record, theirs.get(record.id) ?? {}) ||
          hasNews(record, theirs.get(record.id), this.#getTypingFields(record)),
      ) || removed.some((record) => hasNews(record, theirs.get(record.id)))
    );
  }

  /** Names of the fields that the user is typing in. The record only gets the text afterwards. */
  #getTypingFields(record: TarvoBean): string[] {
    const rules = [...this.#rules.values()];
    return getFieldNames().filter((name) => rules.some((each) => each.isTyping(name, record)));
  }

  adopt({ [GROUPS]: stored }: Attributes): void {
    if (!stored || isEqual(readParts(stored), readParts(this.quote.getSynced(GROUPS)))) return;
    const draft = this.getDraft();
    const former = this.records;
    this.#forgetRemoved();
    this.quote.set({ [GROUPS]: stored }, FROM_SERVER);
    const entered = this.#enter(draft);
    for (const [index, record] of former.entries()) {
      const successor = entered[index];
      if (successor && record.isNew()) this.#successors.set(record, successor);
    }
  }

  async isValid(): Promise<boolean> {
    const columns = mapValues(getItemColumns(), getFields);
    const results: boolean[] = [];
    for (const item of this.products) callAfterItself(item);
    for (const group of this.groups) {
      addCollectionFieldValidator(group, (item) =>
        (isProduct(item) ? columns.Products : columns.ProductBundleNotes).flatMap((field) =>
          canFill(item, field)
            ? followRules(field, this.getRules(group)?.fieldStates.get(item, field.name) ?? {})
            : [],
        ),
      );
      const fields = group.get('default_group') ? [ITEMS] : [ITEMS, 'name'];
      results.push(await group.doValidateAsync(fields));
    }
    return results.every(Boolean);
  }

  /** Sends all of them together with a new quote, whose id its products get. */
  sendAlong(quote_id: string): string[] {
    for (const product of this.products) product.set({ quote_id }, { silent: true });
    for (const group of this.groups) {
      sendAlong(group);
      for (const item of this.getItems(group)) this.#savedItems.add(sendAlong(item));
      group.getRecords(ITEMS)?.linkAll();
    }
    this.#bundles?.linkAll();
    return this.separateFields;
  }

  /** Called when the server has stored all of them with the new quote. */
  noteStored(): void {
    for (const group of this.groups) {
      noteStored(group);
      for (const item of this.getItems(group)) noteStored(item);
    }
  }

  async save(): Promise<void> {
    for (const item of this.#removedItems) {
      await this.#progress.delete(item);
      this.#removedItems.delete(item);
    }
    for (const group of this.groups) await this.#saveGroup(group);
    // The server has already moved their items to other groups.
    for (const group of this.#removedGroups) {
      await this.#progress.delete(group);
      this.#removedGroups.delete(group);
    }
  }

  async #saveGroup(group: TarvoBean): Promise<void> {
    const isKnown = !group.isNew();
    try {
      await this.#progress.save(group);
      for (const item of this.getItems(group)) {
        const isChanged = isUnsaved(item) || item.link?.isNew;
        const isStored = await this.#progress.saveUnlessDeleted(item);
        if (isStored && isChanged && item.id) this.#savedItems.add(item.id);
        if (isStored) continue;
        // With a method it doesn't count as a change by the user.
        group.getRecords(ITEMS)?.remove(item, { method: 'delete' });
      }
    } catch (error) {
      if (!isKnown || group.get('default_group')) throw error;
      await this.#progress.expectDeleted(group, error);
      this.removeGroup(group);
      this.#removedGroups.delete(group);
      await this.#saveGroup(this.ensureDefaultGroup());
    }
  }

  // Keeping them when the screen is closed

  getDraft(): LineItemsDraft {
    return {
      groups: this.groups.map((group) => ({
        ...describeRecord(group),
        isDefault: Boolean(group.get('default_group')),
        items: this.getItems(group).map((item) => ({
          ...describeRecord(item),
          link: getLink(item),
          isMoved: Boolean(item.id && item.link?.isNew),
          name: item.get('name'),
          source: item.get('revenuelineitem_id'),
        })),
      })),
      removed: [
        ...this.#removedBefore,
        ...[...this.#removedItems, ...this.#removedGroups].flatMap(({ id, newId }) => id ?? newId ?? []),
      ],
    };
  }

  enterDraft(draft: LineItemsDraft): void {
    // The draft contains a new quote completely, including its initial content.
    if (this.quote.isNew()) {
      this.#bundles?.reset();
      this.#removedBefore = draft.removed;
    }
    this.#enter(draft);
  }

  /**
   * Puts a draft on top of the present content. Keeps what other users have added since, and doesn't restore what they have
   * removed. Returns the draft's groups and items in their order.
   */
  #enter({ groups, removed }: LineItemsDraft): (TarvoBean | undefined)[] {
    const entered: (TarvoBean | undefined)[] = [];
    // Removed items go first, so that they don't push others to a later position.
    for (const group of this.groups) {
      for (const item of this.getItems(group)) if (removed.includes(item.id ?? '')) this.removeItem(item);
    }
    for (const { items, isDefault, id, newId, values, sentAlong } of groups) {
      // The server may have stored a new record although its answer got lost.
      const knownId = id ?? newId;
      const known = this.groups.find((group) => knownId && group.id === knownId);
      // Somebody else has removed the group. The server has moved its items to the default one.
      const isGone = Boolean(id && !known);
      const group = known ?? (isDefault || isGone ? this.ensureDefaultGroup() : this.addGroup());
      if (!isGone) enterValues(group, { id, newId, values, sentAlong });
      entered.push(group, ...items.map((item) => this.#enterItem(group, item)));
    }
    for (const group of this.groups) if (removed.includes(group.id ?? '')) this.removeGroup(group);
    const drafts = groups.flatMap((group) => [group, ...group.items]);
    const isAwaited = drafts.some(({ awaited }) => awaited?.length);
    if (this.#areRulesApplied || isAwaited) this.applyRules();
    for (const [index, { awaited = [] }] of drafts.entries()) this.#awaitAgain(entered[index], awaited);
    return entered;
  }

  /** The totals follow what arrives, whether the item is shown or not. */
  #awaitAgain(item: TarvoBean | undefined, awaited: AwaitedPart[]): void {
    const group = this.groups.find((each) => item && this.getItems(each).includes(item));
    const rules = group && this.getRules(group);
    if (item && rules) for (const part of awaited) TakenValues.of(item).waitForRelated(rules, part);
  }

  #enterItem(group: TarvoBean, { link, isMoved, name, source, ...draft }: ItemDraft): TarvoBean | undefined {
    const { id, newId, values } = draft;
    const knownId = id ?? newId;
    const home = knownId ? this.groups.find((each) => each.getRecords(ITEMS)?.get(knownId)) : undefined;
    const known = home?.getRecords(ITEMS)?.get(knownId);
    if (id && !known) {
      if (!isEmpty(values)) tellOfLostRecord({ _module: MODULES[link], id, name, ...values });
      return undefined;
    }
    const item = known ?? this.addItem(group, link);
    if (home && home !== group && isMoved) this.#moveItem(item, home, group);
    if (source) item.set('revenuelineitem_id', source, { silent: true });
    return enterValues(item, draft);
  }
}

/** The server may have got a new record already, and somebody else may have changed it since. */
function enterValues(record: TarvoBean, draft: RecordDraft): TarvoBean {
  const { newId, conversion, values, sentAlong } = draft;
  const isNew = record.isNew();
  TakenValues.of(record).enterDraft(draft);
  record.set(isNew ? values : agreeOnCurrency(record, omitSent(record, values, sentAlong), draft.seen));
  return Object.assign(record, { newId, conversion, sentAlong: isNew ? sentAlong : undefined });
}

/**
 * Somebody else may have changed the currency or an amount since. The user's amounts then follow the quote, or the other
 * ones the currency that the user has chosen, so that none changes its worth.
 */
function agreeOnCurrency(record: TarvoBean, own: Attributes, seen?: Attributes): Attributes {
  const { attributes } = record;
  const amounts = record.fieldsOfType('currency');
  if (!seen) return own;
  if ('currency_id' in own)
    return { ...own, ...mergeAmounts(amounts, { own, server: attributes, seen: [seen] }) };
  const entered = { ...own, currency_id: seen.currency_id };
  const names = listAmountFields(amounts, { ...attributes, ...own }).flatMap(({ name }) =>
    name in own ? name : [],
  );
  return {
    ...own,
    ...Object.fromEntries(names.map((name) => [name, convertAmount(name, entered, attributes)])),
  };
}

function describeRecord(record: TarvoBean): RecordDraft {
  const { id, newId, attributes, conversion, sentAlong } = record;
  const amounts = record.fieldsOfType('currency').map(({ name }) => name);
  return {
    id,
    newId,
    seen: record.isNew() ? undefined : pick(record.getSynced(), 'currency_id', 'discount_select', amounts),
    conversion,
    sentAlong,
    ...TakenValues.of(record).getDraft(),
    values: copyAttributes(pick(attributes, getUnsavedFields(record))),
  };
}

function getLink(item: TarvoBean): ItemLink {
  return isProduct(item) ? 'products' : 'product_bundle_notes';
}

export function isProduct({ module }: Bean): boolean {
  return module === 'Products';
}

/**
 * Shows the line item's own name in the product field when it has no product from the catalog. This doesn't count as
 * a change of the line item.
 */
export function callAfterItself(item: TarvoBean): void {
  const name = item.get('name');
  if (item.get(PRODUCT) || !name) return;
  item.set({ [PRODUCT]: name }, { silent: true });
  if (item.id) item.setSyncedAttributes({ ...item.getSynced(), [PRODUCT]: name });
}

/** A line item's values as the form shows them: a product that isn't from the catalog has the item's own name. */
function nameProduct(values: Attributes): Attributes {
  const isUnnamed = PRODUCT in values && !values[PRODUCT];
  return isUnnamed ? { ...values, [PRODUCT]: values.name } : values;
}

/** The fields of line items and of comments. */
export function getItemColumns(): Record<'Products' | 'ProductBundleNotes', ViewField[]> {
  const comments = app.metadata.getView('ProductBundleNotes', 'quote-data-group-list');
  return {
    Products: describeColumns(getQuotesQLIFields(), 'Products'),
    ProductBundleNotes: describeColumns(getFirstPanelFields(comments), 'ProductBundleNotes'),
  };
}

/** The columns are defined in a view of another module, which doesn't include their definitions. */
function describeColumns(columns: ViewField[], module: string): ViewField[] {
  return getShowableFields(columns, module).map(({ fields, ...column }) => ({
    ...app.metadata.getField({ module, name: column.name ?? '' }),
    // A line item is named after its product.
    ...(column.name === PRODUCT &&
      app.metadata.getField({ module, name: 'name' })?.required && { required: true }),
    ...column,
    ...(fields && { fields: describeColumns(fields.map(toViewField), module) }),
  }));
}

/** The fields to validate. A group of fields is replaced with its members. */
function getFields(columns: ViewField[]): FieldDefinition[] {
  return columns.flatMap(({ name = '', fields, ...column }) =>
    fields?.length ? getFields(fields.map(toViewField)) : [{ ...column, label: column.label || '', name }],
  );
}

/** The groups of a quote's answer with their items, by id. Each item names its group. */
function readParts(content: unknown): Map<unknown, Attributes> {
  const parts = readRecords(content).flatMap(({ [ITEMS]: items, ...group }) => [
    group,
    ...readRecords(items).map((item) => ({ ...item, bundle_id: group.id })),
  ]);
  return new Map(parts.map((part) => [part.id, part]));
}

/** The records in a collection-type field of an answer. The device answers with the list alone. */
function readRecords(content: unknown): Attributes[] {
  return Array.isArray(content) ? listOf(content) : recordsOf(content);
}

/** The fields of groups, line items and comments that the user sees. */
function getFieldNames(): string[] {
  const columns = Object.values(getItemColumns()).flatMap(getFields);
  return [...columns.map(({ name }) => name), 'name'];
}

/** Whether somebody else has changed what the user saw of a record before removing it, or typing in it. */
function hasNews(record: TarvoBean, server: Attributes = {}, names = getFieldNames()): boolean {
  const seen = nameProduct(record.getSynced());
  const present = nameProduct(server);
  return names.some(
    (name) =>
      name in present && !isSameFieldValue(record.getFieldDefinition(name)?.type, seen[name], present[name]),
  );
}

/** Whether the user can enter a value, and has to: the server may have one that the device lacks. */
function canFill(item: Bean, field: FieldDefinition): boolean {
  const isDue = !isCalculatedByServer(field) && !isLeftOut(item, field.name);
  return isDue && app.acl.hasAccessToModel('edit', item, field.name);
}

function isUnsaved(record: TarvoBean): boolean {
  return getUnsavedFields(record).length > 0;
}
