/*
 * Joins the function tables into one lookup from each accepted name, alias included, to a
 * definition and its main name. For example, `div` and `divide` lead to the same definition, so
 * `div(4)` fails with a message that starts with `divide`.
 */
import type { FunctionDefinition, FunctionTable } from './function-call.ts';
import { dateFunctions } from './functions/dates.ts';
import { forecastFunctions } from './functions/forecasts.ts';
import { listFunctions } from './functions/lists.ts';
import { logicFunctions } from './functions/logic.ts';
import { numberFunctions } from './functions/numbers.ts';
import { relatedRecordFunctions } from './functions/related-records.ts';
import { textFunctions } from './functions/texts.ts';

interface MapEntry {
  /** The name for error messages, whichever alias the formula uses. */
  name: string;
  definition: FunctionDefinition;
}

/**
 * If two tables claim the same name or alias, the later one wins, as a Map keeps the last pair.
 */
const tables: FunctionTable[] = [
  logicFunctions,
  numberFunctions,
  textFunctions,
  listFunctions,
  forecastFunctions,
  dateFunctions,
  relatedRecordFunctions,
];

/** All functions of the language, by each of their names. */
export const FunctionMap: ReadonlyMap<string, MapEntry> = new Map(
  tables
    .flatMap((table) => Object.entries(table))
    .flatMap(([name, definition]) =>
      [name, ...(definition.aliases ?? [])].map((alias): [string, MapEntry] => [alias, { name, definition }]),
    ),
);
