import { omit } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Endpoint } from '../../../framework/records/sync-options';
import { membersOf } from '../../../framework/utils/members';

export const OWNER_MODULES = ['Users', 'Teams'];

/** Loads the people and teams whose calendars the user can add. */
export const findCalendarOwners: Endpoint = (
  method,
  _collection,
  { params, apiOptions, offset, limit },
  callbacks,
) => {
  const { module_list, query, q = query, ...others } = omit(params, 'fields', 'filter', 'order_by');
  const url = app.api.buildURL('Calendar/usersAndTeams', '', null, {
    max_num: limit ?? app.config.fetchLimit.maxPageSize,
    order_by: 'date_modified:desc',
    ...others,
    view: 'list',
    ...(offset ? { offset } : {}),
    ...(module_list === String(OWNER_MODULES) ? {} : { module_list }),
    ...(q ? { q } : {}),
  });
  const success: typeof callbacks.success = (answer, request) => {
    const page = membersOf(answer);
    const records = Array.isArray(page.records) ? page.records : [];
    callbacks.success({ ...page, records: records.map(tellApart) }, request);
  };
  return app.api.call(method, url, null, { ...callbacks, success }, apiOptions);
};

/** The first user and the first team have the same id. */
function tellApart(value: unknown): Record<string, unknown> {
  const record = membersOf(value);
  return Number(record.id) === 1
    ? { ...record, id: `${record._module}${record.id}`, origId: record.id }
    : record;
}
