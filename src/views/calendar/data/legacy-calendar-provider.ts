/*
 * Loads the user's activities of a period with a single bulk request that has one part per module.
 * A fixed table gives each module's fields, its date filter and, for some, a link from the user.
 * The parts are built from this table, and the answers are read with it again to bring the
 * different date fields into one common shape. A part that fails leaves its module empty and
 * reports it as missing, while the other modules are still shown.
 */
import { compact, zipObject } from 'lodash-es';
import type { BulkAnswer, BulkPart } from '../../../framework/api/bulk-queue';
import { buildBulkRequest, readBulkAnswers } from '../../../framework/api/bulk-request';
import { app } from '../../../framework/app';
import type { FilterClause } from '../../../framework/records/filter-clause';
import { recordsOf } from '../../../framework/utils/members';
import type { CalendarActivity, DateFields, Period } from './calendar-activity';
import type { CalendarBackEnd, LoadedActivities } from './calendar-back-end';
import type { RequestTracker } from './request-tracker';

interface ModuleRow extends DateFields {
  /** The link from the user to the records. Without one, records are found by their assigned user. */
  link?: string;
  fields: string[];
  /** All of these must match. */
  getDateFilter(from: string, to: string): FilterClause[];
}

const NOT_DECLINED = { status: { $not_equals: 'decline' } };

const appointments: Omit<ModuleRow, 'link'> = {
  fields: ['name', 'description', 'date_start', 'date_end', 'duration_hours', 'duration_minutes'],
  dateStartField: 'date_start',
  dateEndField: 'date_end',
  // Finds appointments that overlap the period, not just those inside it. One from 31 January
  // 23:00 to 1 February 01:00 ends after the start of February and begins before its end, so it is
  // found.
  getDateFilter: (from, to) => [{ date_end: { $gte: from }, date_start: { $lte: to }, ...NOT_DECLINED }],
};

const modulesConfig: Record<string, ModuleRow> = {
  Calls: { ...appointments, link: 'calls' },
  Meetings: { ...appointments, link: 'meetings' },
  Tasks: {
    fields: ['name', 'description', 'date_start', 'date_due'],
    dateStartField: 'date_start',
    dateEndField: 'date_due',
    // There is no link for tasks, so the assigned user is part of the filter. As this is a
    // function, the user's id is read for each request and not once when the module is loaded.
    getDateFilter: (from, to) => [
      { date_due: { $gte: from }, assigned_user_id: { $equals: app.user.id }, ...NOT_DECLINED },
      startsBefore(to),
    ],
  },
};

/** A task without a start is shown when it is due. */
function startsBefore(end: string): FilterClause {
  // A missing start can't match the first condition, so the due date decides. For a period that
  // ends on 28 February, a task due on the 10th matches by its due date, but one from 2 to 5 March
  // matches neither condition.
  return { $or: [{ date_start: { $lte: end } }, { date_due: { $lte: end } }] };
}

/** Maximum number of records per module in a response. */
const FETCH_LIMIT = 1000;

/** The user's own calls, meetings and tasks, for servers without calendars. */
export class LegacyCalendarProvider implements CalendarBackEnd {
  readonly #requests: RequestTracker;

  constructor(requests: RequestTracker) {
    this.#requests = requests;
  }

  async loadConfiguration(): Promise<void> {}

  applyConfiguration(): void {}

  getCandidateModules(): string[] {
    return Object.keys(modulesConfig);
  }

  /**
   * Each request is limited to the user's own records, by link or by assigned user.
   */
  showsOwn(): boolean {
    return true;
  }

  getDateFieldsNames(module: string): DateFields | undefined {
    return modulesConfig[module];
  }

  async loadActivities(period: Period, modules: string[], query: string): Promise<LoadedActivities> {
    const requests = compact(modules.map((module) => buildRequest(module, period, query)));
    if (!requests.length) return { moduleRecords: {} };
    const url = app.api.buildURL('bulk');
    const answers = readBulkAnswers(
      await this.#requests.track(app.api.callAsync('create', url, { requests })),
    );
    // Answers and modules are paired by their position, so both lists have to keep the same order.
    // A status other than 200 puts the module into missingModules, which tells a failure from a
    // period without activities.
    return {
      moduleRecords: zipObject(
        modules,
        modules.map((module, index) => readActivities(module, answers[index])),
      ),
      missingModules: modules.filter((_module, index) => answers[index]?.status !== 200),
    };
  }
}

function buildRequest(module: string, { startDate, endDate }: Period, query: string): BulkPart | undefined {
  const row = modulesConfig[module];
  if (!row) return undefined;
  const search = { $or: [{ name: { $contains: query } }, { description: { $contains: query } }] };
  // The clauses in this list must all match. The search is added only for a query that isn't
  // empty, and then the text must be in the name or in the description.
  const filter = [
    ...row.getDateFilter(startDate.toISOString(), endDate.toISOString()),
    ...(query ? [search] : []),
  ];
  return buildBulkRequest({
    ...(row.link ? { module: 'Users', attributes: { id: app.user.id, link: row.link } } : { module }),
    params: { view: 'list', filter, fields: row.fields.join(','), order_by: 'date_start' },
    limit: FETCH_LIMIT,
  });
}

function readActivities(module: string, answer?: BulkAnswer): CalendarActivity[] {
  const { dateStartField = '', dateEndField = '' } = modulesConfig[module] ?? {};
  // A failed or absent answer gives an empty list here and doesn't throw, so that one module can't
  // spoil the others.
  const records = answer?.status === 200 ? recordsOf(answer.contents) : [];
  return records.map((record) => ({
    id: String(record.id),
    name: String(record.name ?? ''),
    description: String(record.description ?? ''),
    date_start: String(record[dateStartField] ?? ''),
    date_end: String(record[dateEndField] ?? ''),
    originalItem: record,
    _module: module,
  }));
}
