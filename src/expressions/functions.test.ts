/*
 * Runs function calls as formulas and pins down their exact results. The first table evaluates
 * them on a record, with the dropdown list and forecast settings that `ServerContext` supplies.
 * The second one passes no context, so a call that needs settings fails there. Texts and numbers
 * are different results: `add` yields a text with six decimals, while `median` yields a number.
 */
import { expect, test } from 'vitest';
import { ValuesContext } from './evaluate-formula';
import { ExpressionParser, evaluateFormula } from './index';

const parser = new ExpressionParser();
/**
 * Both bounds belong to a range, so 70 is in `include` and 69 in `exclude`. A value between them,
 * such as 69.5, matches neither.
 */
const ranges = { include: { min: 70, max: 100 }, exclude: { min: 0, max: 69 } };
const stages = { Prospecting: 'Looking', 'Closed Won': 'Won', 'Closed Lost': 'Lost' };

class ServerContext extends ValuesContext {
  override getAppListStrings(name: string) {
    // Any other name gives an empty map, so `getTransDD("constructor")` finds no inherited member
    // of an object.
    return new Map(Object.entries(name === 'sales_stage_dom' ? stages : {}));
  }

  override getForecastsConfig() {
    // `forecast_ranges` selects the member to read: 'show' leads to `show_ranges`. With a
    // `forecast_setup` of 0, `forecastCommitStage(70)` would yield an empty text.
    return {
      forecast_setup: 1,
      forecast_ranges: 'show',
      show_ranges: ranges,
      sales_stage_won: ['Closed Won'],
      sales_stage_lost: ['Closed Lost'],
      commit_stages_included: ['include'],
    };
  }
}

/**
 * The leading zero of `zip` shows that `concat` and `ifElse` keep a text as it is. `two` is a text
 * that `add` must read as a number. Months count from 0, so `start` is 1 May at 09:00 local time.
 */
const record = { zip: '01067', service: true, empty: '', two: '2', start: new Date(2024, 4, 1, 9) };

test.each([
  // Logic
  ['and()', 'true'],
  ['or()', 'false'],
  ['and(false, $service)', 'false'],
  ['not("0")', 'false'],
  ['not(false)', 'true'],
  ['equal(add(2, 3), 5)', 'true'],
  ['equal(add(2, 3), "5")', 'false'],
  ['equal($service, "1")', 'true'],
  ['equal($service, true)', 'true'],
  ['equal($start, "2024-05-01 09:00")', 'true'],
  ['equal("2024-05-02", $start)', 'false'],
  ['greaterThan(add(5, 0), add(10, 0))', 'false'],
  ['isWithinRange(5, 5, 6)', 'true'],
  ['cond("1", "yes", divide(1, 0))', 'yes'],
  ['doBothExist(0, "x")', 'true'],
  ['doBothExist("", "x")', 'false'],

  // Valid texts
  ['isAlpha("aB")', 'true'],
  ['isAlphaNumeric("a b")', 'false'],
  ['isNumeric(" 12 ")', 'true'],
  ['isNumeric("1,000")', 'false'],
  ['isNumeric("")', 'false'],
  ['isValidDBName("a")', 'false'],
  ['isValidDBName("a1")', 'true'],
  ['isValidPhone("+49 (0) 351-1")', 'true'],
  ['isValidPhone("0351.1")', 'false'],
  ['isValidEmail("a@b.c; d.e@f@g")', 'true'],
  ['isValidEmail("a..b@c.d")', 'false'],
  ['isValidEmail("a@b.c.")', 'false'],
  ['isValidTime("12:30 PM")', 'true'],
  ['isValidTime("13:00 pm")', 'false'],
  ['isValidTime("24:00")', 'false'],
  ['isValidDate("2024-02-29")', 'true'],
  ['isValidDate("02/29/2024")', 'false'],

  // Numbers
  ['add(0.1, 0.2)', '0.300000'],
  ['subtract(10)', 10],
  ['multiply()', '1'],
  ['divide(2, 3)', '0.666667'],
  ['negate(5)', '-5.000000'],
  ['round(1.005, 2)', '1.01'],
  ['round(-2.5, 0)', '-3'],
  ['average(1, 2)', '1.500000'],
  ['average()', 0],
  ['median(add(1, 1), 4)', 3],
  ['median(3, 1, 2)', 2],
  ['stddev(1, 2, 3, 4)', Math.sqrt(1.25)],
  ['stddev()', 0],
  ['min(add(5, 0), 10)', '5.000000'],
  ['max()', undefined],
  ['pow(2, 10)', 1024],
  ['log(8, 2)', '3.000000'],
  ['ceil(-1.5)', -1],
  ['floor(-1.5)', -2],
  ['number("1,234.50")', 1234.5],
  ['number("42 apples")', 42],
  ['number("0x1A")', 26],
  ['number("1e3")', 1],
  ['add($two, "1,000")', '1002.000000'],

  // Texts
  ['concat("a", 1, $zip)', 'a101067'],
  ['ifElse(true, $zip, "")', '01067'],
  ['charAt("abc", 1.9)', 'b'],
  ['charAt("abc", 5)', ''],
  ['subStr("abcdef", -2, 5)', 'ef'],
  ['subStr("abcdef", 1, 0)', ''],
  ['contains("abc", "")', 'true'],
  ['strlen(strToUpper("ab"))', 2],
  ['formatName("Dr.", "Ada", "King", "")', 'Dr. Ada King'],
  ['toString($start)', '2024-05-01 09:00'],
  ['string(createList(1, 2))', '1,2'],

  // Lists
  ['isInList(1, createList("1", "2"))', 'true'],
  ['indexOf("2", enum(1, 2))', 1],
  ['valueAt(1, createList("a", "b"))', 'b'],
  ['valueAt(0, getListWhere("b", enum(enum("a", enum(1)), enum("b", enum(2)))))', 2],
  ['string(getDD("sales_stage_dom"))', 'Prospecting,Closed Won,Closed Lost'],
  ['string(getTransDD("constructor"))', ''],
  ['getDropdownValue("sales_stage_dom", "Closed Won")', 'Won'],
  ['getDropdownValue("sales_stage_dom", "x")', ''],

  // Forecasts
  ['string(forecastSalesStages(true, false))', 'Prospecting,Closed Won'],
  ['valueAt(0, forecastIncludedCommitStages())', 'include'],
  ['forecastCommitStage(70)', 'include'],
  ['isForecastClosed("Closed Lost")', 'true'],
  ['isForecastClosedWon("Closed Lost")', 'false'],

  ['korvelField("zip")', '01067'],
])('%s yields %j', (formula, expected) => {
  // The parser returns an expression, and the second `evaluate` computes its value. `toBe` doesn't
  // convert, so '1' and 1 differ.
  expect(parser.evaluate(formula, new ServerContext(record)).evaluate()).toBe(expected);
});

// `toThrow` looks for the text anywhere in the message, so a part of it is enough. Errors come
// from two stages: `add("", 1)` fails when the call is built, `divide(1, "0.00")` when it is
// computed.
test.each([
  ['divide(1, "0.00")', 'Division by 0 error'],
  ['number("")', "Error: '' is not a number"],
  ['add("", 1)', "add: All parameters must be of type 'number'"],
  ['subtract()', 'nothing to subtract from'],
  ['valueAt(-1, createList("a"))', 'value_at: Attempt to access an index out of bounds'],
  ['date("yesterday")', 'Incorrect date format'],
  ['time("10:30")', 'Incorrect time format'],
  ['forecastCommitStage(70)', 'no settings for forecasts'],
])('%s fails', (formula, message) => {
  expect(() => evaluateFormula(formula)).toThrow(message);
});
