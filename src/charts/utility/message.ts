/*
 * Replaces a chart with a centered message when there is no data. The message is split into words,
 * which are measured in the container and joined into lines, and each line becomes a `tspan`. The
 * result tells the caller whether the message is shown.
 */
import type { Node } from '../base/selections';
import { breakLines } from './lines';
import { measureTexts } from './text';

/** Shows a message instead of a drawing, or removes it when there is data. */
export function displayNoData(hasData: unknown, container: Node, message = '', x = 0, y = 0): boolean {
  // Runs in both cases, so repeated calls don't stack messages.
  container.selectAll('.fv-no-data').remove();
  if (hasData) return false;
  container.selectAll('.fv-chart-wrap').remove();
  const text = container
    .append('text')
    .attr('class', 'fv-no-data')
    .attr('dy', '-.7em')
    .attr('text-anchor', 'middle')
    .attr('x', x)
    .attr('y', y);
  const lines = wrap(message, container);
  for (const [index, line] of lines.entries()) {
    // The space keeps the words of neighboring lines apart in the text content.
    const isLast = index === lines.length - 1;
    text
      .append('tspan')
      .attr('x', x)
      .attr('dy', index === 0 ? null : '1.4em')
      .text(isLast ? line : `${line} `);
  }
  return true;
}

/** Wraps a message to fit a narrow chart. */
function wrap(message: string, container: Node): string[] {
  const words = message.split(/\s+/);
  // The width of a blank is the difference between "n n" and "nn". The words' widths therefore
  // start at index 1.
  const [blank, ...widths] = measureTexts(['n n', 'nn', ...words], container, 'fv-no-data');
  const room = 0.9 * (container.node()?.getBoundingClientRect().width ?? 0);
  const measured = words.map((text, index) => ({ text, width: widths[index + 1]?.width ?? 0 }));
  return breakLines(measured, (blank?.width ?? 0) - (widths[0]?.width ?? 0), room).map(({ text }) => text);
}
