import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { Visibility } from '../base/dashlet-states';

/** A list of a tabbed dashlet, as the server defines it. */
export interface ListTab {
  module: string;
  /** The label key in the module. Without one, the tab shows the name of the module. */
  label?: string;
  /** The link from the dashboard's record to the records of the list. */
  link?: string;
  /** The same link, if `intelligent` is on. */
  linked_fields?: string;
  intelligent?: unknown;
  /** The filters by field. */
  filters?: Record<string, unknown>;
  /** The date field that the day filter applies to. */
  filter_applied_to?: string;
  /** The sort field and direction, for example "date_start:asc". */
  order_by?: string;
}

/** The user's filter choices. */
export interface Wishes {
  visibility?: Visibility;
  /** The selected days by name: 7 for the last week, "today" or "future". */
  days: Attributes;
}

/** In these modules, the user's own records include those that they are invited to. */
const MODULES_WITH_GUESTS = ['Meetings', 'Calls'];

/** Returns the filters of a tab at this moment, because "today" changes every day. */
export function getTabFilters(tab: ListTab, { visibility, days }: Wishes): FilterClause[] {
  const { module, filters, filter_applied_to: dateField } = tab;
  const conditions = Object.entries(filters ?? {}).map(([field, condition]) => ({
    [field]: field === 'date_due' ? resolveToday(condition) : condition,
  }));
  const limits = dateField
    ? Object.entries(days).map(([name, value]) => limitDays(dateField, name, value))
    : [];
  // Pass the server's own filters back unchanged.
  return [...conditions, ...(visibility === 'user' ? [isOwn(module)] : []), ...limits] as FilterClause[];
}

/** A task that is due today stays open until the end of the day. */
function resolveToday(condition: unknown): unknown {
  const endOfDay = app.date().endOf('day').millisecond(0).toISOString();
  return mapValues(membersOf(condition), (value) => (value === 'today' ? endOfDay : value));
}

function isOwn(module: string): FilterClause {
  const { id } = app.user;
  const isAssigned = { assigned_user_id: String(id) };
  return MODULES_WITH_GUESTS.includes(module)
    ? { $or: [isAssigned, { 'users.id': String(id) }] }
    : isAssigned;
}

function limitDays(field: string, name: string, value: unknown): FilterClause {
  const days = Number.parseInt(String(value), 10) || 0;
  const day = app.date().subtract(days, 'day').formatServer(true);
  return { [field]: name === 'date' && value === 'today' ? { $lte: day } : { $gt: day } };
}
