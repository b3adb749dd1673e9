import type { Node } from '../base/selections';

/** Shows a message in place of a drawing, or takes it away when there is something to draw. */
export function displayNoData(
  hasData: unknown,
  container: Node,
  message?: string,
  x?: number,
  y?: number,
): boolean {
  container.selectAll('.fv-no-data').remove();
  if (hasData) return false;
  container
    .append('text')
    .attr('class', 'fv-no-data')
    .attr('dy', '-.7em')
    .attr('text-anchor', 'middle')
    .attr('x', x ?? 0)
    .attr('y', y ?? 0)
    .text(message ?? '');
  container.selectAll('.fv-chart-wrap').remove();
  return true;
}
