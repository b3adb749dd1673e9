/*
 * Builds a table of named conditions for templates. A plain predicate goes through toBlock, which
 * turns its result into a block helper, while isFavoriteable handles its block itself because it
 * passes a new context to it. The conditions read the app's state when a template renders, not
 * when this table is built.
 */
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
  ifHasAccessToModel: toBlock((action: string, record: TarvoBean, { field }: { field?: string }) =>
    app.acl.hasAccessToModel(action, record, field),
  ),
  ifHasValue: toBlock((record: TarvoBean, field: string) => Boolean(record.get(field))),
  isEmpty: toBlock(isEmptyOrBoolean),
  isFavoriteable,
  isFirstItemInArray: toBlock((index) => index === 0),
  isKorvelIconSupported: toBlock(() => isServerSince(app.config.ui.minKorvelIconsServerVersion)),
  isNotEmpty: toBlock((value) => !isEmptyOrBoolean(value)),
  strictEquals: toBlock((a, b) => a === b),
};

/** Whether a record or a module supports favorites. The block also gets whether the record is one. */
function isFavoriteable(
  recordOrModule: TarvoBean | string,
  { fn }: Partial<HelperOptions>,
): string | boolean {
  const isModule = isString(recordOrModule);
  // A module name becomes a new bean, so both kinds of input go through the same check.
  const record = isModule ? app.data.createBean(recordOrModule) : recordOrModule;
  const isTrue = Boolean(record.module) && supportsFavorite(record);
  // Without a block, as in a subexpression of "if", the caller needs the boolean itself.
  if (!fn) return isTrue;
  // A module has no favorite state, so its block gets an empty context and isFavorite is undefined
  // there.
  return isTrue ? fn(isModule ? {} : { isFavorite: record.get('my_favorite') }) : '';
}
