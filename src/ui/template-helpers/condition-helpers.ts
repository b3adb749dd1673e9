import type { HelperDelegate, HelperOptions } from 'handlebars';
import { isString } from 'lodash-es';
import type { SupportedFeatures } from '../../app/supported-features';
import { supportsFavorite } from '../../app/utils/modules';
import { isEmptyOrBoolean } from '../../app/utils/values';
import { app } from '../../framework/app';
import { toBlock } from '../../framework/components/helpers/condition-helpers';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isServerSince } from './module-icon';

/** Helpers that render their block when a condition is true, or else the block after "else". */
export const conditionHelpers: Record<string, HelperDelegate> = {
  ifFeatureSupported: toBlock((feature: keyof SupportedFeatures) => app.supportedFeatures[feature]),
  ifHasAccessToModel,
  ifHasValue: toBlock((record: TarvoBean, field: string) => Boolean(record.get(field))),
  isEmpty: toBlock(isEmptyOrBoolean),
  isFavoriteable,
  isKorvelIconSupported: toBlock(() => isServerSince(app.config.ui.minKorvelIconsServerVersion)),
  isNotEmpty: toBlock((value) => !isEmptyOrBoolean(value)),
};

/** Checks the user's access to a record, or to one of its fields. */
function ifHasAccessToModel(
  this: unknown,
  action: string,
  record: TarvoBean,
  { hash, fn, inverse }: HelperOptions,
): string {
  return app.acl.hasAccessToModel(action, record, hash.field) ? fn(this) : inverse(this);
}

/** Renders the block for a record or a module that supports favorites. */
function isFavoriteable(recordOrModule: TarvoBean | string, { fn }: HelperOptions): string {
  const isModule = isString(recordOrModule);
  const record = isModule ? app.data.createBean(recordOrModule) : recordOrModule;
  if (!record.module || !supportsFavorite(record)) return '';
  return fn(isModule ? {} : { isFavorite: record.get('my_favorite') });
}
