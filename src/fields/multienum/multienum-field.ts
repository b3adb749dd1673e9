import type { FieldSettings } from '../../framework/components/field-settings';
import { EnumField } from '../enum/enum-field';
import { getOptionText } from '../enum/option-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    multienum: typeof MultienumField;
  }
}

/** Any number of the options of a list. */
export class MultienumField extends EnumField {
  static override listText?: ListText = joinOptions;

  override format(value: unknown): unknown {
    return joinOptions(value, this.def);
  }
}

function joinOptions(value: unknown, field: Pick<FieldSettings, 'options'>): string {
  return readKeys(value)
    .map((key) => getOptionText(key, field))
    .join(', ');
}

/** Older servers send the keys as one text, "^Food^,^Retail^". */
function readKeys(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  return typeof value === 'string' ? value.replaceAll('^', '').split(',').filter(Boolean) : [];
}
