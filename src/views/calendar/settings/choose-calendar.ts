import { omit } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Endpoint } from '../../../framework/records/sync-options';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { membersOf } from '../../../framework/utils/members';
import { pick } from '../../../ui/pick';
import type { CalendarKey } from '../data/user-calendars';

const OWNER_MODULES = ['Users', 'Teams'];

/** Lets the user choose a person or a team, and then one of their calendars. */
export async function chooseCalendar(): Promise<CalendarKey | undefined> {
  let owner: TarvoBean | undefined;
  const records = await pick({
    title: app.lang.get('LBL_CALENDAR_ADD_CALENDAR', 'Calendar'),
    isMixed: true,
    preset: 'none',
    isFilterEnabled: () => true,
    isSearchEnabled: true,
    isSortEnabled: false,
    predefinedFilters: [
      { id: 'all_modules', name: app.lang.get('LBL_ALL_MODULES'), active: true },
      ...OWNER_MODULES.map((module) => ({
        id: module,
        name: app.lang.getModuleName(module, { plural: true }),
        params: { module_list: [module] },
      })),
    ],
    getListStateParams: (options) => ({
      ...options,
      module_list: OWNER_MODULES,
      endpoint: findOwners,
    }),
    next(chosen) {
      owner = chosen;
      const names = { module: app.lang.getModuleName('Calendar') };
      return { module: 'Calendar', title: app.lang.get('LBL_SEARCH_AND_SELECT', undefined, names) };
    },
  });
  const calendarId = records?.[0]?.id;
  if (!calendarId || !owner) return undefined;
  const ownerId = String(owner.get('origId') ?? owner.id);
  return owner.module === 'Teams'
    ? { calendarId, userId: '', teamId: ownerId }
    : { calendarId, userId: ownerId, teamId: '' };
}

const findOwners: Endpoint = (method, _collection, { params, apiOptions, offset, limit }, callbacks) => {
  const { module_list, query, q = query, ...others } = omit(params, 'fields', 'filter', 'order_by');
  const url = app.api.buildURL('Calendar/usersAndTeams', '', null, {
    max_num: limit ?? app.config.fetchLimit.maxPageSize,
    order_by: 'date_modified:desc',
    ...others,
    view: 'list',
    ...(offset ? { offset } : {}),
    ...(Array.isArray(module_list) && module_list.length === 1 ? { module_list: module_list.join(',') } : {}),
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
