/*
 * Answers requests for sales forecasts: time periods, chart data, progress figures and the deal
 * statistics of a customer. The charts and progress figures resolve the period from the path, then
 * fetch line items through one function that checks whose forecast the user may see and drops lost
 * deals. Sums are made in the company's currency; only the progress figures are then converted to
 * the user's. The deal statistics take another path, from the customer's linked opportunities, and
 * count lost deals too.
 */
import dayjs from 'dayjs';
import { mapKeys, mapValues, partition, sumBy } from 'lodash-es';
import { demand, visiblePart } from '../crm/access.ts';
import { selectRecords } from '../crm/record-list.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { languageOf } from '../crm/report-groups.ts';
import { findPeriod, listPeriods, monthsOf, periodOf, type TimePeriod } from '../crm/time-periods.ts';
import { type CrmUser, toOwnCurrency } from '../crm/users.ts';
import { lists } from '../data/index.ts';
import { ApiError } from '../http/api-error.ts';
import { forecastsConfig } from '../modules/forecasts.ts';
import { closedStages } from '../modules/sales.ts';
import type { Call } from './call.ts';

/** The quarterly sales target of each person, in the company's currency. */
const QUOTA = 250_000;

/** Managers expect a tenth less than their team does. */
const ADJUSTMENT = 0.9;

/**
 * Maps the short names used in the answers to the fields of a line item. The keys also define the
 * type `Amounts`, so a new case needs a sum in `amountsOf` as well.
 */
const CASES = { likely: 'likely_case', best: 'best_case', worst: 'worst_case' };

export function startForecasts() {
  const { id, name } = periodOf();
  return {
    defaultSelections: { timeperiod_id: { id, label: name }, dataset: 'likely', group_by: 'forecast' },
  };
}

export function listTimePeriods() {
  return Object.fromEntries(listPeriods().map(({ id, name }) => [id, name]));
}

export function findTimePeriod({ names }: Call) {
  const { id, name } = names.id === 'current' ? periodOf() : periodOf(names.id);
  return { id, name };
}

/** The line items of one person, by the month in which they close. */
export function chartWorksheet(call: Call) {
  const period = readPeriod(call);
  const language = languageOf({ ...call, module: 'Forecasts' });
  const items = findItems(call, period, [call.names.relatedId]);
  const locale = language === 'de_DE' ? 'de-DE' : 'en-GB';
  // Holds the start of each month plus one closing boundary. That last entry gets no label of its
  // own and only ends the month before it, one second before the boundary.
  const months = monthsOf(period);
  return {
    title: period.name,
    quota: QUOTA,
    target_quota: QUOTA,
    'x-axis': months.slice(0, -1).map((month, index) => ({
      label: new Date(month).toLocaleDateString(locale, { month: 'long', year: 'numeric', timeZone: 'UTC' }),
      start_timestamp: toSeconds(month),
      end_timestamp: toSeconds(months[index + 1]) - 1,
    })),
    labels: {
      dataset: lists.forecasts_options_dataset?.[language],
      forecast: lists.commit_stage_dom?.[language],
      sales_stage: lists.sales_stage_dom?.[language],
      probability: Object.fromEntries(items.map(({ probability }) => [probability, String(probability)])),
    },
    data: items.map((item) => ({
      ...amountsOf([item]),
      id: item.id,
      name: item.name,
      forecast: item.commit_stage,
      sales_stage: item.sales_stage,
      probability: item.probability,
      date_closed_timestamp: toSeconds(item.date_closed),
    })),
  };
}

/** The forecast of each team member, and the manager's adjusted one. */
export function chartManagerWorksheet(call: Call) {
  const period = readPeriod(call);
  const language = languageOf({ ...call, module: 'Forecasts' });
  // The team is that of the person in the path, but `findItems` checks each member against the
  // user's own team. A member outside it makes the whole chart fail.
  const team = teamOf(call, call.names.relatedId);
  const adjusted = language === 'de_DE' ? 'angepasst' : 'adjusted';
  // Each dataset gets a second label for its adjusted twin, such as `likely` and
  // `likely_adjusted`, to match the keys of the data below.
  const datasets = Object.entries(lists.forecasts_options_dataset?.[language] ?? {});
  return {
    title: period.name,
    quota: QUOTA * team.length,
    target_quota: QUOTA * team.length,
    'x-axis': [],
    labels: {
      dataset: Object.fromEntries(
        datasets.flatMap(([name, label]) => [
          [name, label],
          [`${name}_adjusted`, `${label} (${adjusted})`],
        ]),
      ),
    },
    data: team.map((member) => {
      // Won deals are certain, so the adjustment applies to open ones only and the won amounts are
      // added afterwards. With 1000 open and 500 won, `likely` is 1500 and `likely_adjusted` 900 +
      // 500 = 1400.
      const { open, closed } = split(findItems(call, period, [member.id]));
      const [expected, won] = [amountsOf(open), amountsOf(closed)];
      const addWon = ({ likely, best, worst }: Amounts) => ({
        likely: likely + won.likely,
        best: best + won.best,
        worst: worst + won.worst,
      });
      return {
        id: member.id,
        name: member.full_name,
        ...addWon(expected),
        ...withSuffix(addWon(adjust(expected)), '_adjusted'),
      };
    }),
  };
}

/** The total amount in each stage, for the user's own deals or those of the whole team. */
export function chartPipeline(call: Call) {
  const { user, names } = call;
  const period = readPeriod(call);
  // Any value other than `group` means the user's own deals. Either way the people belong to the
  // user's own team, so the check in `findItems` lets them pass.
  const people = names.relatedId === 'group' ? teamOf(call, user.id).map(({ id }) => id) : [user.id];
  const items = findItems(call, period, people);
  // Won deals are among the items but have no stage in this list, so they don't add to the total.
  // An open stage without deals stays in the chart with zeros.
  const stages = Object.keys(lists.sales_stage_dom?.en_us ?? {}).filter(
    (stage) => !closedStages.includes(stage),
  );
  const data = stages.map((key) => {
    const ofStage = items.filter(({ sales_stage }) => sales_stage === key);
    return { key, count: ofStage.length, value: amountsOf(ofStage).likely };
  });
  return { properties: { title: period.name, total: sumBy(data, 'value') }, data };
}

/**
 * Sums the team as a whole, with open and closed amounts apart: `likely_case` and
 * `likely_adjusted` cover open deals, `closed_amount` the won ones.
 */
export function readManagerProgress(call: Call) {
  const team = teamOf(call, call.names.relatedId);
  const items = findItems(
    call,
    readPeriod(call),
    team.map(({ id }) => id),
  );
  const { open, closed } = split(items);
  const amounts = amountsOf(open);
  return inOwnCurrency(call.user, {
    ...withSuffix(amounts, '_case'),
    ...withSuffix(adjust(amounts), '_adjusted'),
    closed_amount: amountsOf(closed).likely,
    quota_amount: QUOTA * team.length,
    target_quota_amount: QUOTA * team.length,
  });
}

/**
 * The open amounts are neither adjusted nor mixed with won ones, so a client has to add
 * `won_amount` to `amount` for the full result.
 */
export function readSellerProgress(call: Call) {
  const { open, closed } = split(findItems(call, readPeriod(call), [call.names.relatedId]));
  const { likely, best, worst } = amountsOf(open);
  return inOwnCurrency(call.user, {
    amount: likely,
    best_case: best,
    worst_case: worst,
    won_amount: amountsOf(closed).likely,
    quota_amount: QUOTA,
  });
}

/** Clients show the progress as it is. They convert the amounts of charts themselves. */
function inOwnCurrency(user: CrmUser, amounts: Record<string, number>): Record<string, number> {
  // Converts every member, quotas included, so the object may hold nothing but amounts of money; a
  // count would be converted too.
  return mapValues(amounts, (amount) => Math.round(toOwnCurrency(user, amount)));
}

/** The deals of a customer, by outcome. */
export function readDealStatistics({ crm, user, names }: Call) {
  const record = crm.records.get(names.module, names.id);
  demand(user, 'view', names.module, record);
  const link = crm.schema.link(names.module, 'opportunities');
  const deals = selectRecords(
    { crm, user, module: 'Opportunities' },
    crm.relations.related(record, link),
    {},
  );
  // Any stage but these two exact values counts as active, a missing one included.
  const outcomeOf = ({ sales_stage }: StoredRecord) =>
    sales_stage === 'Closed Won' ? 'won' : sales_stage === 'Closed Lost' ? 'lost' : 'active';
  const outcomes = ['won', 'lost', 'active'].map((outcome) => {
    // The outcome is read from what `visiblePart` returns, so a deal whose stage it left out would
    // count as active.
    const own = deals.map((deal) => visiblePart(user, deal)).filter((deal) => outcomeOf(deal) === outcome);
    return [outcome, { amount_usdollar: sumAmounts(own, 'amount'), count: own.length }];
  });
  return Object.fromEntries(outcomes);
}

/** The period from the path: its id, or the Unix time at which a deal closes. */
function readPeriod({ names }: Call): TimePeriod {
  // Nine or more digits are taken as seconds and turned into milliseconds: 1714521600 becomes
  // 1714521600000, a moment in May 2024. Shorter numbers and other text are looked up as ids.
  const period = /^\d{9,}$/.test(names.id) ? periodOf(Number(names.id) * 1000) : findPeriod(names.id);
  if (!period) throw new ApiError('not_found', 'There is no such period');
  return period;
}

/** The line items of these people that should close in a period, except lost ones. Only managers may see those of others. */
function findItems(call: Call, { start, end }: TimePeriod, people: string[]): StoredRecord[] {
  const { crm, user } = call;
  const module = forecastsConfig.forecast_by ?? 'Opportunities';
  const allowed = teamOf(call, user.id).map(({ id }) => id);
  // One person outside the team refuses the whole request instead of being left out, so a sum
  // never silently lacks someone. The team reaches one level down: reports of reports are refused.
  if (people.some((id) => id !== user.id && !allowed.includes(id))) {
    throw new ApiError('not_authorized', 'You are not allowed to see the forecast of this person');
  }
  demand(user, 'list', module);
  // The start belongs to the period and the end does not, so a deal that closes on the day `end`
  // is not counted here.
  const filter = [
    { assigned_user_id: { $in: people } },
    { date_closed: { $gte: start } },
    { date_closed: { $lt: end } },
    { sales_stage: { $not_in: forecastsConfig.sales_stage_lost } },
  ];
  const items = selectRecords({ crm, user, module }, crm.records.all(module), { filter });
  return items.map((item) => visiblePart(user, item));
}

/** A manager, followed by the people who report to them. */
function teamOf({ crm }: Call, id: string): StoredRecord[] {
  const head = crm.records.get('Users', id);
  return [head, ...[...crm.records.all('Users')].filter(({ reports_to_id }) => reports_to_id === id)];
}

/**
 * Callers pass items from `findItems`, which has dropped the lost ones, so what is closed here is
 * won.
 */
function split(items: StoredRecord[]) {
  const [closed, open] = partition(items, ({ sales_stage }) => closedStages.includes(String(sales_stage)));
  return { open, closed };
}

type Amounts = Record<keyof typeof CASES, number>;

function amountsOf(items: StoredRecord[]): Amounts {
  const { likely, best, worst } = CASES;
  return {
    likely: sumAmounts(items, likely),
    best: sumAmounts(items, best),
    worst: sumAmounts(items, worst),
  };
}

/**
 * Rounds each case to a whole amount: 1005 becomes 904.5 and then 905.
 */
const adjust = (amounts: Amounts): Amounts => mapValues(amounts, (amount) => Math.round(amount * ADJUSTMENT));

const withSuffix = (amounts: Amounts, suffix: string): Record<string, number> =>
  mapKeys(amounts, (_amount, name) => name + suffix);

/** A sum in the company's currency. */
function sumAmounts(records: StoredRecord[], name: string): number {
  // The rate says how much of the record's currency one unit of the company's is worth: 220 at a
  // rate of 1.1 counts as 200. An amount that is no number counts as 0, and a missing or zero rate
  // as 1. Rounding comes once, after the sum.
  return Math.round(
    sumBy(records, (record) => (Number(record[name]) || 0) / (Number(record.base_rate) || 1)),
  );
}

/** The Unix time at which a day begins. */
function toSeconds(day: unknown): number {
  return dayjs(String(day)).unix();
}
