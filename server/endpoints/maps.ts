/*
 * Serves the map views of a client: the key for loading maps, and the records around a place.
 * listNearby takes the place from the distance clause of the filter, measures each selected record
 * against it, sorts by that distance and then cuts the page.
 */
import { demand } from '../crm/access.ts';
import { readArea } from '../crm/distance.ts';
import { presenterOf, requestedFields } from '../crm/record-answer.ts';
import { cutPage, selectRecords } from '../crm/record-list.ts';
import { readOrder, sortByKey } from '../crm/record-order.ts';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';

/** The key with which clients load maps from the outside service. */
export function readMapsKey({ crm }: Call) {
  return crm.mapsKey;
}

/** The records around a place with their distance from it, nearest first. */
export function listNearby(call: Call) {
  const { crm, user, request } = call;
  const { query } = request;
  const scope = scopeOf(call);
  demand(user, 'list', scope.module);
  // The filter may be one clause or a list of them; flat() turns both into a list. The first
  // clause with a distance counts.
  const clause = [query.filter ?? []].flat().find((part) => isObject(part) && part.$distance);
  if (!isObject(clause)) throw new ApiError('missing_parameter', 'The filter names no distance');

  const area = readArea(scope, clause.$distance);
  // Just the direction of the first order is used, since the key is the distance whatever field is
  // named. Without an order, 1 puts the nearest first.
  const [order] = readOrder(String(query.order_by ?? ''));
  const records = selectRecords(scope, crm.records.all(scope.module), query);
  const rows = records.map((record) => ({ record, key: area.distanceTo(record) }));
  const { items, next_offset } = cutPage(sortByKey(rows, order?.sign ?? 1), query);
  const present = presenterOf(scope, requestedFields(scope, query));
  // Distances are rounded to one decimal, so 273.96 becomes 274.
  return {
    next_offset,
    records: items.map(({ record, key = 0 }) => ({
      ...present(record),
      maps_distance: Math.round(key * 10) / 10,
      maps_addressLine: record.billing_address_street ?? record.primary_address_street ?? '',
      maps_locality: record.billing_address_city ?? record.primary_address_city ?? '',
    })),
  };
}
