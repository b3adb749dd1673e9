/**
 * Writes a PDF file by hand: numbered objects, a table of their byte positions, and a trailer that
 * leads to the table. Positions and lengths are counted in characters, so each character has to
 * become exactly one byte. `escapeText` and the Latin-1 encoding at the end ensure that.
 */
const PAGE = { width: 595, height: 842, margin: 56 };
const LINE_HEIGHT = 18;

/** Creates a one-page document with a heading and lines of text. Letters outside of Latin-1 become question marks. */
export function writePdf(title: string, lines: string[]): Uint8Array {
  const top = PAGE.height - PAGE.margin;
  const text = [`/F1 20 Tf ${PAGE.margin} ${top} Td (${escapeText(title)}) Tj /F1 11 Tf 0 -32 Td`]
    .concat(lines.map((line) => `(${escapeText(line)}) Tj 0 -${LINE_HEIGHT} Td`))
    .join('\n');
  const content = `BT\n${text}\nET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE.width} ${PAGE.height}] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>`,
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    // Each table row must have 20 bytes. The first object follows the 9 characters of the file
    // header, so its row starts with 0000000009.
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  file += `${table}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file, 'latin1');
}

function escapeText(text: string): string {
  // Composing comes first, so that an "e" with a separate accent becomes one Latin-1 letter
  // instead of "e?". Unescaped brackets or backslashes could break the PDF string.
  return text
    .normalize('NFC')
    .replace(/[^ -~\u00a0-\u00ff]/gu, '?')
    .replace(/[\\()]/g, '\\$&');
}
