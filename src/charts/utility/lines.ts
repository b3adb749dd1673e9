/** A word or a line of text, with its measured width. */
export interface Line {
  text: string;
  width: number;
}

/** Wraps words into lines. A word that is wider than the available space gets its own line. */
export function breakLines(words: readonly Line[], blank: number, room: number): Line[] {
  const lines: Line[] = [];
  for (const word of words) {
    const line = lines.at(-1);
    if (line && line.width + blank + word.width <= room) {
      line.text += ` ${word.text}`;
      line.width += blank + word.width;
    } else {
      lines.push({ ...word });
    }
  }
  return lines;
}
