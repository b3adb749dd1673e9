import { createSampleData } from '../server/data/index.ts';
import type { SampleData } from '../server/module-definition.ts';
import { modules } from '../server/modules/index.ts';

const LINK = 'https://files.example/shared/fLrB2nXw7cTz4uKqYp9sJd3eHv6mAg8k/drawings.pdf';

/** The sample records, with names and amounts as long as those of some customers. */
export function createLongData(): SampleData {
  const data = createSampleData();
  for (const { name: module, fields } of modules) {
    const amounts = Object.keys(fields).filter((name) => fields[name]?.type === 'currency');
    for (const record of data.records[module] ?? []) {
      for (const name of amounts) {
        const amount = Number(record[name]);
        if (amount > 100 && amount < 100_000) record[name] = amount * 1000;
      }
      // The name of a dashboard can be the key of a text.
      if (module === 'Dashboards') continue;
      for (const name of ['name', 'last_name']) {
        if (record[name]) record[name] += ' Elektrizitätswerksgesellschaft und Partner';
      }
      if (fields.description) record.description = LINK;
    }
  }
  return data;
}
