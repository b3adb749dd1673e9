/*
 * Builds two exports from one table of operator names: which operators each field type offers, and
 * the texts for their label keys. Both derive their keys through the same function, so a key in an
 * offer finds its text in the labels. The Filters module takes in both, the offers as metadata and
 * the texts among its labels.
 */
import type { FilterOperators } from '../../src/framework/metadata/metadata-types.ts';
import type { Texts } from '../module-definition.ts';
import { texts } from './texts.ts';

/** The names of the operators in the filter editor. */
const operatorTexts = {
  $equals: texts('is', 'ist'),
  $not_equals: texts('is not', 'ist nicht'),
  $in: texts('is any of', 'ist eines von'),
  $not_in: texts('is none of', 'ist keines von'),
  $starts: texts('starts with', 'beginnt mit'),
  $contains: texts('contains', 'enthält'),
  $not_contains: texts('does not contain', 'enthält nicht'),
  $lt: texts('is less than', 'ist kleiner als'),
  $lte: texts('is at most', 'ist höchstens'),
  $gt: texts('is more than', 'ist größer als'),
  $gte: texts('is at least', 'ist mindestens'),
  $between: texts('is between', 'liegt zwischen'),
  $dateBetween: texts('is between', 'liegt zwischen'),
  $empty: texts('is empty', 'ist leer'),
  $not_empty: texts('is not empty', 'ist nicht leer'),
  $in_radius_from_zip: texts('near a postal code', 'in der Nähe einer Postleitzahl'),
  yesterday: texts('was yesterday', 'war gestern'),
  today: texts('is today', 'ist heute'),
  tomorrow: texts('is tomorrow', 'ist morgen'),
  last_7_days: texts('in the last 7 days', 'in den letzten 7 Tagen'),
  next_7_days: texts('in the next 7 days', 'in den nächsten 7 Tagen'),
  last_30_days: texts('in the last 30 days', 'in den letzten 30 Tagen'),
  next_30_days: texts('in the next 30 days', 'in den nächsten 30 Tagen'),
  last_month: texts('last month', 'im letzten Monat'),
  this_month: texts('this month', 'in diesem Monat'),
  next_month: texts('next month', 'im nächsten Monat'),
  last_year: texts('last year', 'im letzten Jahr'),
  this_year: texts('this year', 'in diesem Jahr'),
  next_year: texts('next year', 'im nächsten Jahr'),
} satisfies Record<string, Texts>;

/**
 * A union of the exact keys above. It stays that narrow because the table uses "satisfies" instead
 * of a type annotation, which would widen the keys to string.
 */
type Operator = keyof typeof operatorTexts;

/**
 * Removes the first dollar sign and changes the rest to upper case: $not_in gives
 * LBL_OPERATOR_NOT_IN, last_7_days gives LBL_OPERATOR_LAST_7_DAYS. Two operators that differ only
 * in case or in the dollar sign would share one key.
 */
const labelKey = (operator: string) => `LBL_OPERATOR_${operator.replace('$', '').toUpperCase()}`;

/**
 * Maps each operator to its label key, in the order of the arguments. A misspelled operator fails
 * to compile.
 */
const table = (...operators: Operator[]) =>
  Object.fromEntries(operators.map((operator) => [operator, labelKey(operator)]));

const text = table('$equals', '$starts', '$contains', '$empty', '$not_empty');
const number = table(
  '$equals',
  '$not_equals',
  '$lt',
  '$lte',
  '$gt',
  '$gte',
  '$between',
  '$empty',
  '$not_empty',
);
const choice = table('$in', '$not_in', '$empty', '$not_empty');
/**
 * Picks the named ranges by their first character: today passes, $equals doesn't. A new entry
 * without a dollar sign therefore joins the date operators by itself.
 */
const dateRanges = (Object.keys(operatorTexts) as Operator[]).filter((operator) => /^[a-z]/.test(operator));
/** What is less or more for a number is before or after for a date. */
const date = {
  ...table('$equals', '$lt', '$gt', '$dateBetween', ...dateRanges, '$empty', '$not_empty'),
  $lt: 'LBL_OPERATOR_BEFORE',
  $gt: 'LBL_OPERATOR_AFTER',
};

/** The operators that the filter editor offers for each type of field. */
export const filterOperators: FilterOperators = {
  name: text,
  fullname: text,
  varchar: text,
  text,
  phone: text,
  url: text,
  email: text,
  int: number,
  float: number,
  decimal: number,
  currency: number,
  enum: choice,
  radioenum: choice,
  multienum: table('$contains', '$not_contains', '$empty', '$not_empty'),
  bool: table('$equals'),
  date,
  datetime: date,
  datetimecombo: date,
  relate: choice,
  teamset: table('$in', '$not_in'),
  tag: choice,
  parent: table('$equals'),
  'maps-distance': table('$in_radius_from_zip'),
};

/**
 * The two date labels are written out because no operator yields their keys: $lt gives
 * LBL_OPERATOR_LT.
 */
export const operatorLabels: Record<string, Texts> = {
  LBL_OPERATOR_BEFORE: texts('is before', 'ist vor'),
  LBL_OPERATOR_AFTER: texts('is after', 'ist nach'),
  ...Object.fromEntries(
    Object.entries(operatorTexts).map(([operator, label]) => [labelKey(operator), label]),
  ),
};
