import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import { type Options, toChoices } from './choices';

/** The text of one of a field's options; a key that the list doesn't have speaks for itself. */
export function getOptionText(
  value: unknown,
  { options }: { options?: Options },
  record?: { module: string },
): string {
  const key = String(value ?? '');
  const text = isString(options)
    ? lookUp(app.lang.getAppListStrings(options), key)
    : new Map(toChoices(options, record?.module)).get(key);
  return text ?? key;
}
