import type { HelperDelegate, HelperOptions } from 'handlebars';
import { isString } from 'lodash-es';
import type { SupportedFeatures } from '../../app/supported-features';
import { supportsFavorite } from '../../app/utils/modules';
import { isEmptyValue } from '../../app/utils/values';
import { app } from '../../framework/app';
import { toBlock } from '../../framework/components/helpers/condition-helpers';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isServerSince } from './module-icon';

/** Helpers that draw their block when something is so, else the block after "else". */
export const conditionHelpers: Record<string, HelperDelegate> = {
  ifFeatureSupported: toBlock((feature: keyof SupportedFeatures) => app.supportedFeatures[feature]),
  ifHasAccessToModel,
  ifHasValue: toBlock((record: TarvoBean, field: string) => Boolean(record.get(field))),
  isEmpty: toBlock(isEmptyValue),
  isFavoriteable,
  isKorvelIconSupported: toBlock(() => isServerSince(app.config.ui.minKorvelIconsServerVersion)),
  isNotEmpty: toBlock((value) => !isEmptyValue(value)),
};

/** Asks for the right to do something with a record, or with the field of it that is named. */
function ifHasAccessToModel(
  this: unknown,
  action: string,
  record: TarvoBean,
  { hash, fn, inverse }: HelperOptions,
): string {
  return app.acl.hasAccessToModel(action, record, hash.field) ? fn(this) : inverse(this);
}

/** The block for a record, or a module, whose records can be favourites. */
function isFavoriteable(recordOrModule: TarvoBean | string, { fn }: HelperOptions): string {
  const isModule = isString(recordOrModule);
  const record = isModule ? app.data.createBean(recordOrModule) : recordOrModule;
  if (!record.module || !supportsFavorite(record)) return '';
  return fn(isModule ? {} : { isFavorite: record.get('my_favorite') });
}
