import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    tag: typeof TagField;
  }
}

/** The words under which the record is filed. */
export class TagField extends TarvoField {
  static override listText?: ListText = joinTags;

  override format(value: unknown): unknown {
    return joinTags(value);
  }
}

function joinTags(value: unknown): string {
  return Array.isArray(value) ? value.map((tag) => Object(tag).name ?? tag).join(', ') : '';
}
