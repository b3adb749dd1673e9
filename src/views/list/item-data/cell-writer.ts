import type Handlebars from 'handlebars/runtime';
import type { TarvoField } from '../../../fields/base/tarvo-field';
import type { ListText } from '../../../fields/list-text';
import { app } from '../../../framework/app';
import type { FieldSettings } from '../../../framework/components/field-settings';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { isNameErased } from '../../../framework/records/record-names';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { TarvoView } from '../../../ui/tarvo-view';
import { getStateTone, type StateTone } from './state-tone';

/** One value of an item. */
export interface Cell {
  name: string;
  type: string;
  /** The value as it is read, or the place of the component that draws it. */
  text: string | Handlebars.SafeString;
  /** Of a choice: what it says of the record. */
  tone?: StateTone;
  /** The value was erased to protect somebody's privacy. */
  isErased?: boolean;
  /** A mark that somebody else has to look at the record. */
  isEscalation?: boolean;
}

/** What all values of one field have in common. */
interface Column {
  field: FieldSettings;
  /** Missing where the field's class does more than write. */
  write?: ListText;
}

/** Writes the values of a list's items. What a field is gets looked up once, not for every record. */
export class CellWriter {
  readonly #list: TarvoView;
  readonly #columns = new Map<string, Column>();

  constructor(list: TarvoView) {
    this.#list = list;
  }

  /** The record's value of a field; nothing when it is empty or not for this user. */
  write(viewField: ViewField, record: TarvoBean): Cell | undefined {
    const { field, write } = this.#getColumn(viewField, record.module);
    const { name, type = '' } = field;
    if (!name || !app.acl.hasAccessToModel(this.#list.action, record, name)) return undefined;
    if (this.#list.getFieldState(record, name).isHidden) return undefined;
    if (isErased(record, field)) {
      return { name, type, text: app.lang.get('LBL_VALUE_ERASED', record.module), isErased: true };
    }
    const value = record.get(name);
    if (!value && hasUnknownOptions(field)) return undefined;
    const shown = field.fields
      ? { ...field, fields: this.#list.getShownMembers(record, field.fields) }
      : field;
    const text = write ? write(value, shown, record) : this.#placeComponent(field, record);
    if (!text) return undefined;
    if (type === 'enum') return { name, type, text, tone: getStateTone(value) };
    return name === 'is_escalated' ? { name, type, text, isEscalation: true } : { name, type, text };
  }

  /** Whether the values of a field are written as text, not drawn by a component. */
  isText(viewField: ViewField, module: string): boolean {
    return Boolean(this.#getColumn(viewField, module).write);
  }

  #getColumn(viewField: ViewField, module: string): Column {
    const { name = '' } = viewField;
    const key = `${module}.${name}`;
    const known = this.#columns.get(key);
    if (known) return known;
    const field = { ...app.metadata.getField({ module, name }), ...viewField, name };
    const fieldClass = app.view.declareComponent('field', field.type ?? '', { module });
    // All field classes of the app extend this one.
    const write =
      Object.hasOwn(fieldClass, 'listText') && !hasUnknownOptions(field)
        ? (fieldClass as typeof TarvoField).listText
        : undefined;
    const column = { field, write };
    this.#columns.set(key, column);
    return column;
  }

  #placeComponent(field: FieldSettings, record: TarvoBean): Handlebars.SafeString {
    const component = app.view.createField({ def: field, viewDefs: field, view: this.#list, model: record });
    return component.getPlaceholder();
  }
}

/** Options that only the server knows are loaded by the field's component. */
function hasUnknownOptions({ type, options }: FieldSettings): boolean {
  return type === 'enum' && !options;
}

function isErased(record: TarvoBean, { name, type }: FieldSettings): boolean {
  const erased = record.get('_erased_fields');
  if (!Array.isArray(erased) || !erased.length) return false;
  return type === 'fullname' ? isNameErased(record) : erased.includes(name);
}
