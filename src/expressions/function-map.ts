import type { FunctionDefinition, FunctionTable } from './function-call';
import { dateFunctions } from './functions/dates';
import { forecastFunctions } from './functions/forecasts';
import { listFunctions } from './functions/lists';
import { logicFunctions } from './functions/logic';
import { numberFunctions } from './functions/numbers';
import { relatedRecordFunctions } from './functions/related-records';
import { textFunctions } from './functions/texts';

interface MapEntry {
  /** The name that messages call the function by, whichever was written. */
  name: string;
  definition: FunctionDefinition;
}

const tables: FunctionTable[] = [
  logicFunctions,
  numberFunctions,
  textFunctions,
  listFunctions,
  forecastFunctions,
  dateFunctions,
  relatedRecordFunctions,
];

/** Every function of the language by each of its names. */
export const FunctionMap: ReadonlyMap<string, MapEntry> = new Map(
  tables
    .flatMap((table) => Object.entries(table))
    .flatMap(([name, definition]) =>
      [name, ...(definition.aliases ?? [])].map((alias): [string, MapEntry] => [alias, { name, definition }]),
    ),
);
