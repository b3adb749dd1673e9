import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import { lookUp } from '../../framework/metadata/look-up';

/** The text of one of a field's options; a key that the list doesn't have speaks for itself. */
export function getOptionText(key: unknown, { options }: Pick<FieldSettings, 'options'>): string {
  const texts = typeof options === 'string' ? app.lang.getAppListStrings(options) : Object(options);
  return String(lookUp(texts, String(key ?? '')) ?? key ?? '');
}
