/**
 * Text that a spreadsheet would run: a formula, or a calculation that calls a function or another program. Names and phone
 * numbers can start like a calculation, too.
 */
const FORMULA = /^\s*(=|[+\-@].*(\p{L}\d*\(|\|[^|]*!))/su;

/** Writes a table as CSV text: the column names, then the rows. */
export function writeCsv(labels: string[], rows: string[][]): string {
  const header = labels.map((label) => (/[",\r\n]/.test(label) ? quote(label) : label));
  return [header, ...rows.map((row) => row.map(writeCell))].map((cells) => `${cells.join()}\n`).join('');
}

function writeCell(text: string): string {
  return quote(FORMULA.test(text) ? `'${text}` : text);
}

function quote(text: string): string {
  return `"${text.replaceAll('"', '""')}"`;
}
