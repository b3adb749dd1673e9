import { app } from '../framework/app';
import type { Field } from '../framework/components/field';
import { toViewField } from '../framework/components/panel-fields';
import { hasWholeList, isAwaited, isKnown, isWhole } from '../framework/records/known-values';
import type { SyncSettings } from '../framework/records/sync-options';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/** What it means that the record lacks a value: it is still loading, it couldn't be loaded, or the field is empty. */
export type Lack = 'coming' | 'missing' | 'empty';

/** Fired on a record when the marks of its fields have to be updated. */
export const LACK_CHANGE = 'lack:change';

const known = new WeakMap<TarvoBean, ComingValues>();

/**
 * Tells which values of a record aren't known, so that nobody takes them for empty. In offline mode the device may answer
 * first, with a record that it has only in part. The values that it lacks are null.
 */
export class ComingValues {
  readonly #record: TarvoBean;
  readonly #marked = new Set<Field>();
  #lack: Lack = 'empty';

  /** All views of a record share this. The first one asks for it before the record is read. */
  static of(record: TarvoBean): ComingValues {
    const present = known.get(record) ?? new ComingValues(record);
    known.set(record, present);
    return present;
  }

  private constructor(record: TarvoBean) {
    this.#record = record;
    record.on('sync', (_record: unknown, _answer: unknown, options: SyncSettings = {}) => {
      // Without the server, the device only repeats what it has.
      if (options.method === 'read' && !options.params?.skipServerSync) this.#followRead();
    });
    record.on('sync change', () => this.#lack !== 'empty' && record.trigger(LACK_CHANGE));
  }

  get lack(): Lack {
    return this.#lack;
  }

  /** Whether the device has only a part of the record, and the server hasn't sent the rest. */
  get isPart(): boolean {
    return this.#lack === 'missing' && !isWhole(this.#record.attributes);
  }

  /** If the device has answered, the server's part may still follow. */
  async #followRead(): Promise<void> {
    const request = this.#record.getFetchRequest();
    this.#lack = request?.serverNews ? 'coming' : 'empty';
    const news = await request?.serverNews;
    // Screens read the record again when the server has updated it.
    const latest = this.#record.getFetchRequest();
    if (latest !== request) await latest?.serverNews;
    if (news) this.#lack = news.part === 'answered' ? 'empty' : 'missing';
    this.#record.trigger(LACK_CHANGE);
  }

  /** Before the first answer, the record only has the values that other screens know. */
  mark(fields: Iterable<Field>, isFirstRead = false): void {
    const isNeeded = isFirstRead || this.#lack !== 'empty';
    for (const field of isNeeded ? fields : this.#marked) {
      const isUnread = isFirstRead && !this.#isRead(field.name);
      this.#mark(field, isUnread ? 'coming' : this.#getLack(field));
    }
  }

  /** A list exists as soon as a field asks for it. Its end is only known after it was loaded. */
  #isRead(name: string, part = this.#record): boolean {
    const list = part.getRecords(name);
    return list ? list.length > 0 || list.next_offset !== undefined : name in part.attributes;
  }

  #mark(field: Field, lack: Lack | 'partial'): void {
    const { el } = field;
    el.classList.toggle('field-coming', lack === 'coming');
    el.classList.toggle('field-missing', lack === 'missing');
    el.classList.toggle('field-partial', lack === 'partial');
    // While comments load, the user can already add one. A field in which the user is typing stays open.
    el.inert = lack === 'coming' && field.tplName === 'edit' && !el.contains(document.activeElement);
    if (lack === 'empty') this.#marked.delete(field);
    else this.#marked.add(field);
    const text = { missing: 'LBL_RECORD_NOT_STORED', partial: 'LBL_MOBILE_LIST_PARTIAL' }[String(lack)];
    if (text) el.style.setProperty('--missing-value', JSON.stringify(app.lang.get(text)));
  }

  /** The same for a collection field without records, of the record or of a part of it. */
  getListLack(name: string, part = this.#record): Lack {
    return this.#isRead(name, part) ? 'empty' : this.#lack;
  }

  /**
   * An address is only complete with all of its lines. If the rest can't be loaded, the known ones are of use. The field
   * can belong to a part of the record, such as a line item.
   */
  #getLack({ name, def, model }: Field): Lack | 'partial' {
    if (this.#lack === 'empty' || model.isNew()) return 'empty';
    const list = this.#record.getRecords(name);
    // Without a connection, the user can add guests to a meeting whose others aren't known.
    const isPart = this.#lack === 'missing' && list?.length && !hasWholeList(this.#record, name);
    if (list) return isPart ? 'partial' : this.getListLack(name);
    const names = def.fields?.map((member) => toViewField(member).name ?? '') ?? [name];
    const lacks = (each: string) =>
      !isKnown(model, each) && !isAwaited(model, each) && model.getFieldDefinition(each) !== undefined;
    const isLacking = this.#lack === 'coming' ? names.some(lacks) : names.every(lacks);
    return isLacking ? this.#lack : 'empty';
  }
}
