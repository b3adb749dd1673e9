import { isNil } from 'lodash-es';
import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';
import { toViewField } from '../../framework/components/panel-fields';
import type { SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** What it means that the record lacks a value: it is still loading, it couldn't be loaded, or the field is empty. */
type Lack = 'coming' | 'missing' | 'empty';

/**
 * Marks the fields whose values aren't known, so that nobody takes them for empty. In offline mode the device may answer
 * first, with a record that it has only in part. The values that it lacks are null.
 */
export class ComingValues {
  readonly #record: TarvoBean;
  readonly #onChange: () => void;
  #lack: Lack = 'empty';
  #hasMarks = false;

  constructor(record: TarvoBean, onChange: () => void) {
    this.#record = record;
    this.#onChange = onChange;
  }

  /** Call this when the record has been read. If the device has answered, the server's part may still follow. */
  async noteRead({ params }: SyncSettings = {}): Promise<void> {
    // This only repeats what the device has.
    if (params?.skipServerSync) return;
    const request = this.#record.getFetchRequest();
    this.#lack = request?.serverNews ? 'coming' : 'empty';
    if (!request?.serverNews) return;
    const { part } = await request.serverNews;
    // Screens read the record again when the server has updated it.
    const latest = this.#record.getFetchRequest();
    if (latest !== request) await latest?.serverNews;
    this.#lack = part === 'answered' ? 'empty' : 'missing';
    this.#onChange();
  }

  /** Before the first answer, the record only has the values that other screens know. */
  mark(fields: Iterable<Field>, isFirstRead = false): void {
    const isNeeded = isFirstRead || this.#lack !== 'empty';
    if (!isNeeded && !this.#hasMarks) return;
    this.#hasMarks = isNeeded;
    const { attributes } = this.#record;
    const text = JSON.stringify(app.lang.get('LBL_RECORD_NOT_STORED'));
    for (const field of fields) {
      const { el, name } = field;
      const lack = isFirstRead && !(name in attributes) ? 'coming' : this.#getLack(field);
      el.classList.toggle('field-coming', lack === 'coming');
      el.classList.toggle('field-missing', lack === 'missing');
      if (lack === 'missing') el.style.setProperty('--missing-value', text);
      el.inert = lack === 'coming';
    }
  }

  /** An address is only complete with all of its lines. If the rest can't be loaded, the known ones are of use. */
  #getLack({ name, def }: Field): Lack {
    if (this.#lack === 'empty') return 'empty';
    const names = def.fields?.map((member) => toViewField(member).name ?? '') ?? [name];
    const { attributes } = this.#record;
    const lacks = (each: string) =>
      isNil(attributes[each]) && this.#record.getFieldDefinition(each) !== undefined;
    const isLacking = this.#lack === 'coming' ? names.some(lacks) : names.every(lacks);
    return isLacking ? this.#lack : 'empty';
  }
}
