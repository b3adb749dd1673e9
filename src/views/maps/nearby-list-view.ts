import { app } from '../../framework/app';
import type { Endpoint, SyncOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { toDecimal } from '../../framework/utils/decimals';
import { membersOf } from '../../framework/utils/members';
import { getDefaultUnit } from '../filters/distance';
import { type InnerListOptions, InnerListView } from '../list/inner-list-view';
import type { ListLoadOptions } from '../list/list-state';
import { formatMeasure } from './format-measure';

const FIELDS = ['maps_distance', 'name', 'maps_addressLine', 'maps_locality', 'my_favorite'];
/** Maps the server's names for units to those of the language. */
const UNITS: Record<string, string> = { miles: 'mile', km: 'kilometer' };
const LAST_WEEK = { $dateRange: 'last_7_days' };

/** Filters for the nearby records, by name. */
const KINDS: Record<string, object> = {
  $tracker: { $tracker: '-7 DAY' },
  $owner: { $owner: '' },
  $favorite: { $favorite: '' },
  date_entered: { date_entered: LAST_WEEK },
};

/** The center of the search. */
export interface Center {
  recordId?: string;
  recordModule?: string;
}

/** Builds the request for one page of records. */
export function describeRequest(center: Center, { params = {}, offset, limit }: SyncOptions) {
  const { unitType, radius, filterBy, order_by } = params;
  const area = {
    ...center,
    unitType: unitType || getDefaultUnit(),
    radius: radius || app.config.korvelMaps.defaultMapRadius,
    requiredFields: FIELDS,
  };
  return {
    erased_fields: true,
    fields: FIELDS.join(','),
    max_num: limit ?? app.config.maxQueryResult,
    order_by: order_by || 'maps_distance:asc',
    filter: [{ $distance: { $in_radius_from_record: area } }, KINDS[String(filterBy)] ?? {}],
    ...(offset && { offset }),
  };
}

/** The records near another one, sorted by distance. */
export class NearbyListView extends InnerListView {
  override isConfigurableListEnabled = false;
  override isMapsList = true;

  override initialize(options: InnerListOptions): void {
    super.initialize(options);
    // The items have their own layout, with the distance beside the name.
    this.hasConfiguredFields = true;
  }

  /** The record at the center. */
  get parentModel(): TarvoBean {
    const { parentModule, parentModelId } = this.context.attributes;
    return app.data.createBean(parentModule, { id: parentModelId });
  }

  override _applyCurrentStateParams(options?: ListLoadOptions): ListLoadOptions {
    const settings = super._applyCurrentStateParams(options);
    return { ...settings, params: { ...settings.params, skipOfflineRead: true }, endpoint: this.#findNearby };
  }

  readonly #findNearby: Endpoint = (method, _collection, options, callbacks) => {
    const { id: recordId, module: recordModule } = this.parentModel;
    const { module, unitType } = options.params ?? {};
    const query = describeRequest({ recordId, recordModule }, options);
    const url = app.api.buildURL(String(module || this.module), 'maps', {}, query);
    const unit = UNITS[String(unitType || getDefaultUnit())];
    const success: typeof callbacks.success = (answer, request) =>
      callbacks.success(addUnit(answer, unit), request);
    return app.api.call(method, url, null, { ...callbacks, success }, options.apiOptions);
  };
}

/** The server sends distances without a unit. */
function addUnit(answer: unknown, unit: string | undefined): unknown {
  const { records, ...page } = membersOf(answer);
  if (!Array.isArray(records) || !unit) return answer;
  return {
    ...page,
    records: records.map((record) => {
      const distance = toDecimal(record.maps_distance)?.toNumber();
      if (distance === undefined) return record;
      return { ...record, maps_distance: formatMeasure(distance, unit, { unitDisplay: 'long' }) };
    }),
  };
}
