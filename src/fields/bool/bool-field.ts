import { app } from '../../framework/app';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    bool: typeof BoolField;
  }
}

/** A choice between yes and no. */
export class BoolField extends TarvoField {
  static override listText?: ListText = (value, field, { module }) => {
    if (field.name === 'is_escalated') return isSet(value) ? app.lang.get('LBL_IS_ESCALATED', module) : '';
    const label = app.lang.get(field.label || field.vname || field.name, module);
    return `${label}: ${app.lang.get(isSet(value) ? 'LBL_YES' : 'LBL_NO')}`;
  };

  override format(value: unknown): unknown {
    return isSet(value);
  }
}

/** Servers write a set value in any of these ways. */
function isSet(value: unknown): boolean {
  return value === true || value === 1 || value === '1';
}
