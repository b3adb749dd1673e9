import { groupBy, meanBy, sumBy } from 'lodash-es';
import { lists } from '../data/index.ts';
import type { Grouping, Summary } from '../data/reports.ts';
import type { Language } from '../module-definition.ts';
import { mayField } from './access.ts';
import { toDay, toFlag } from './field-kinds.ts';
import { nameFormatOf, readerOf } from './field-readers.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';
import { toOwnCurrency } from './users.ts';

/** Records with the same value, or from the same period. */
export interface Group {
  /** The label of the group; undefined for records without a value. */
  label: string;
  records: StoredRecord[];
}

/** A label with its sort key. */
type Place = [rank: string | number, label: string];

const DAY = 24 * 60 * 60 * 1000;
const LOCALES: Record<Language, string> = { en_us: 'en-GB', de_DE: 'de-DE' };

/** The id of each period, as clients send it back, and its label. */
const PERIODS: Record<NonNullable<Grouping['column_function']>, (day: Date, locale: string) => Place> = {
  day: (day) => [isoDay(day), isoDay(day)],
  week: (day) => {
    // A week belongs to the year of its Thursday.
    const thursday = new Date(day.getTime() + (4 - (day.getUTCDay() || 7)) * DAY);
    const year = thursday.getUTCFullYear();
    const week = Math.ceil(((thursday.getTime() - Date.UTC(year, 0, 1)) / DAY + 1) / 7);
    return [isoDay(thursday), `${week} ${year}`];
  },
  month: (day, locale) => [
    isoDay(day).slice(0, 7),
    day.toLocaleDateString(locale, { month: 'long', year: 'numeric', timeZone: 'UTC' }),
  ],
  year: (day) => [day.getUTCFullYear(), String(day.getUTCFullYear())],
};

function isoDay(day: Date): string {
  return day.toISOString().slice(0, 10);
}

export function languageOf({ user }: Scope): Language {
  return user.preferences.language === 'de_DE' ? 'de_DE' : 'en_us';
}

/**
 * Groups records. List values keep the order of their list, periods are sorted by time, and everything else by name.
 */
export function groupRecords(
  scope: Scope,
  records: StoredRecord[],
  { name, column_function }: Grouping,
): Group[] {
  const { crm, user, module } = scope;
  const field = crm.schema.module(module).fields.get(name);
  const read = readerOf(crm, user, module, name, nameFormatOf(user));
  const language = languageOf(scope);
  const choices = Object.entries(lists[String(field?.options)]?.[language] ?? {});
  const flags = new Map(Object.entries(lists.dom_switch_bool?.[language] ?? {}));
  const placeOf = (record: StoredRecord): Place => {
    const value = mayField(user, 'read', module, name, record) ? read?.(record) : undefined;
    if (field?.type === 'bool')
      return toFlag(value) ? [0, String(flags.get('on'))] : [1, String(flags.get('off'))];
    if (value === undefined || value === null || value === '') return ['', ''];
    if (column_function) return PERIODS[column_function](new Date(String(toDay(value))), LOCALES[language]);
    const index = choices.findIndex(([key]) => key === String(value));
    return index < 0 ? [String(value), String(value)] : [index, String(choices[index]?.[1])];
  };
  const places = new Map(records.map((record) => [record, placeOf(record)]));
  const rankOf = ([first]: StoredRecord[]) => (first && places.get(first)?.[0]) ?? '';
  return Object.entries(groupBy(records, (record) => places.get(record)?.[1]))
    .map(([label, members]) => ({ label, records: members }))
    .sort((a, b) => {
      const [left, right] = [rankOf(a.records), rankOf(b.records)];
      return left === right ? 0 : left < right ? -1 : 1;
    });
}

/** Calculates a figure for a group from the amounts that the user may see, in the user's currency. */
export function summarize(
  { user, module }: Scope,
  { name, group_function }: Summary,
  records: StoredRecord[],
): number {
  if (group_function === 'count') return records.length;
  const known = records.filter((record) => mayField(user, 'read', module, name, record));
  const amountOf = (record: StoredRecord) => (Number(record[name]) || 0) / (Number(record.base_rate) || 1);
  const value = group_function === 'sum' ? sumBy(known, amountOf) : meanBy(known, amountOf);
  return Math.round(toOwnCurrency(user, value || 0) * 100) / 100;
}
