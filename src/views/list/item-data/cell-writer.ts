import type Handlebars from 'handlebars/runtime';
import type { TarvoField } from '../../../fields/base/tarvo-field';
import type { ListText } from '../../../fields/list-text';
import { app } from '../../../framework/app';
import type { FieldSettings } from '../../../framework/components/field-settings';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { isAwaited } from '../../../framework/records/known-values';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { TarvoView } from '../../../ui/tarvo-view';
import { getStateTone, type StateTone } from './state-tone';

/** A single value of an item. */
export interface Cell {
  name: string;
  type: string;
  /** The value as text, or the placeholder of the component that renders it. */
  text: string | Handlebars.SafeString;
  /** For dropdown values: what the value means for the record. */
  tone?: StateTone;
  /** The value was erased for privacy reasons. */
  isErased?: boolean;
  /** Marks a record that another user has to review. */
  isEscalation?: boolean;
}

/** Properties shared by all values of a field. */
interface Column {
  field: FieldSettings;
  isErased: (typeof TarvoField)['isErased'];
  /** Not set if the field's class does more than format text, or an extension has its own template for it. */
  write?: ListText;
}

/** Writes the values of list items. Looks up the properties of a field once, not for every record. */
export class CellWriter {
  readonly #list: TarvoView;
  readonly #columns = new Map<string, Column>();

  constructor(list: TarvoView) {
    this.#list = list;
  }

  /** A field's value in the record. Undefined if it is empty or the user may not see it. */
  write(viewField: ViewField, record: TarvoBean): Cell | undefined {
    const { field, isErased, write } = this.#getColumn(viewField, record.module);
    const { name, type = '' } = field;
    if (!name || !app.acl.hasAccessToModel(this.#list.action, record, name)) return undefined;
    if (this.#list.getFieldState(record, name).isHidden) return undefined;
    if (isErased(record, field)) {
      return { name, type, text: app.lang.get('LBL_VALUE_ERASED', record.module), isErased: true };
    }
    if (isAwaited(record, name)) return { name, type, text: app.lang.get('LBL_MOBILE_NOT_CALCULATED') };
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

  /** True if the values of a field are written as text instead of being rendered by a component. */
  isText(viewField: ViewField, module: string): boolean {
    return Boolean(this.#getColumn(viewField, module).write);
  }

  #getColumn(viewField: ViewField, module: string): Column {
    const { name = '' } = viewField;
    const key = `${module}.${name}`;
    const known = this.#columns.get(key);
    if (known) return known;
    const definition = app.metadata.getField({ module, name });
    // Views name the types of the app, the fields of a module those of the server.
    const type = viewField.type ?? app.metadata.fieldTypeMap[definition?.type ?? ''] ?? definition?.type;
    const field = { ...definition, ...viewField, name, type };
    // All field classes of the app extend this one.
    const fieldClass = app.view.declareComponent('field', type ?? '', { module }) as typeof TarvoField;
    const isReplaced = app.template.isFieldReplaced(type ?? '', 'list', module);
    const isWritten = Object.hasOwn(fieldClass, 'listText') && !hasUnknownOptions(field) && !isReplaced;
    const write = isWritten ? fieldClass.listText : undefined;
    const column = { field, isErased: fieldClass.isErased, write };
    this.#columns.set(key, column);
    return column;
  }

  #placeComponent(field: FieldSettings, record: TarvoBean): Handlebars.SafeString {
    const component = app.view.createField({ def: field, viewDefs: field, view: this.#list, model: record });
    return component.getPlaceholder();
  }
}

/** The field's component loads options that only the server knows. */
function hasUnknownOptions({ type, options }: FieldSettings): boolean {
  return type === 'enum' && !options;
}
