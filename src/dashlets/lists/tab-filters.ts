import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { Visibility } from '../base/dashlet-states';

/** One list of a dashlet with tabs, as the server describes it. */
export interface ListTab {
  module: string;
  /** Label key in the module; without one the tab is called like the module. */
  label?: string;
  /** Leads from the record whose dashboard it is to the records of the list. */
  link?: string;
  /** Conditions by field. */
  filters?: Record<string, unknown>;
  /** The date to which the choice of days applies. */
  filter_applied_to?: string;
  /** Field and direction, "date_start:asc" for example. */
  order_by?: string;
}

/** What the user wants to see of the records. */
export interface Wishes {
  visibility?: Visibility;
  /** Choices of days by name: 7 for the last week, "today" or "future". */
  days: Attributes;
}

/** Modules whose records concern also those who are invited. */
const MODULES_WITH_GUESTS = ['Meetings', 'Calls'];

/** The conditions of a tab as they are right now: "today" is another day tomorrow. */
export function getTabFilters(tab: ListTab, { visibility, days }: Wishes): FilterClause[] {
  const { module, filters, filter_applied_to: dateField } = tab;
  const conditions = Object.entries(filters ?? {}).map(([field, condition]) => ({
    [field]: field === 'date_due' ? resolveToday(condition) : condition,
  }));
  const limits = dateField
    ? Object.entries(days).map(([name, value]) => limitDays(dateField, name, value))
    : [];
  // The server's conditions go back to it as they came.
  return [...conditions, ...(visibility === 'user' ? [isOwn(module)] : []), ...limits] as FilterClause[];
}

/** A task that is due today can be done until the day ends. */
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
