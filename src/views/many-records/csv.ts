/** Text that a spreadsheet would run as a formula. */
const FORMULA = /^[=+\-@\t\r]/;
/** Phone numbers and amounts start the same way, but are harmless. */
const NUMBER = /^[\d\s+\-().,/]*$/;

/** Writes a table as CSV text: the column names, then the rows. */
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
