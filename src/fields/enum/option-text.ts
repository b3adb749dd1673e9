import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import { type Options, toChoices } from './choices';

/** Returns the text of an option, or the key itself if the list doesn't contain it. */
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
