/** What a spreadsheet takes for a formula, and would run. */
const FORMULA = /^[=+\-@\t\r]/;
/** Phone numbers and amounts begin like that too, and do no harm. */
const NUMBER = /^[\d\s+\-().,/]*$/;

/** Writes a table as text that spreadsheets read: the names of the columns, then the rows. */
export function writeCsv(labels: string[], rows: string[][]): string {
  const header = labels.map((label) => (/[",\r\n]/.test(label) ? quote(label) : label));
  return [header, ...rows.map((row) => row.map(writeCell))].map((cells) => `${cells.join()}\n`).join('');
}

function writeCell(text: string): string {
  return quote(FORMULA.test(text) && !NUMBER.test(text) ? `'${text}` : text);
}

function quote(text: string): string {
  return `"${text.replaceAll('"', '""')}"`;
}
