/*
 * Shows the records of a collection as one text of their names, in lists and in the field itself,
 * and treats the field as empty when that text is.
 */
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { getRecordName } from '../../framework/records/record-names';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    collection: typeof CollectionField;
  }
}

/** The names of the records in a field. A name can contain a comma itself. */
export class CollectionField extends TarvoField {
  static override listText?: ListText = joinNames;

  override format(value: unknown): unknown {
    return joinNames(value);
  }

  /**
   * Records that all lack a name therefore count as empty too.
   */
  override isValueEmpty(): boolean {
    return !joinNames(this.model?.get(this.name));
  }
}

/**
 * Records without a name leave no gap between separators, and any other kind of value gives ''.
 */
function joinNames(value: unknown): string {
  return value instanceof MixedBeanCollection ? value.map(getRecordName).filter(Boolean).join('; ') : '';
}
