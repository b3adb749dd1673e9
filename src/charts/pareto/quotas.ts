import type { ChartProperties } from '../base/chart-data';
import { keepChild, type Node, toNode } from '../base/selections';
import type { Axis } from '../parts/axis';
import type { MenuEntry } from '../parts/menu';
import { translation } from '../utility/geometry';
import { toAmount } from '../utility/numbers';
import { getTextBBox, stringSetLengths } from '../utility/text';

/** A target amount, drawn as a line across the plot. */
export interface Quota {
  kind: 'quota' | 'target-quota';
  key: string;
  val: number;
  /** The amount as formatted on the axis. */
  text: string;
}

/** Returns the quotas that have an amount, the most important one first. */
export function readQuotas(properties: ChartProperties, write: (value: number) => unknown): Quota[] {
  const { quota, quotaLabel = '', targetQuota, targetQuotaLabel = '' } = properties;
  const quotas = [
    { kind: 'quota', key: quotaLabel, val: toAmount(quota) },
    { kind: 'target-quota', key: targetQuotaLabel, val: toAmount(targetQuota) },
  ] as const;
  return quotas
    .filter(({ val }) => val > 0)
    .map((each) => ({ ...each, text: String(write(each.val) ?? '') }));
}

/** Returns the legend entries for the quotas. */
export function getQuotaEntries(
  { quotaLabel = '', targetQuota, targetQuotaLabel = '' }: ChartProperties,
  lines: number,
): MenuEntry[] {
  const entries: MenuEntry[] = [
    { key: quotaLabel, type: 'dash', color: '#444', classes: 'fv-quota', seriesIndex: lines },
  ];
  if (toAmount(targetQuota) > 0) {
    const target = { key: targetQuotaLabel, color: '#777', classes: 'fv-target-quota' };
    entries.push({ ...target, type: 'dash', seriesIndex: lines + 1 });
  }
  return entries;
}

/** Measures the space that the quota amounts need next to the plot. */
export function measureQuotas(quotas: readonly Quota[], group: Node, padding: number): number {
  const widths = stringSetLengths(
    quotas.map(({ text }) => text),
    group,
    'fv-quota-value',
  );
  return Math.max(0, ...widths.map((width) => Math.round(width + padding)));
}

interface Place {
  lines: Node;
  axisGroup: Node;
  axis: Axis;
  width: number;
  isMirrored: boolean;
  getY: (value: number) => number;
  /** Called with a quota when the pointer enters it, and with nothing when the pointer leaves. */
  tell: (quota: Quota | undefined, e: MouseEvent) => void;
}

/** Draws the quota lines and their amounts on the axis. Hides axis labels that would overlap. */
export function drawQuotas(quotas: readonly Quota[], place: Place): void {
  const { lines, axisGroup, axis, width, isMirrored, getY, tell } = place;
  lines
    .selectChildren<SVGGElement, Quota>('g')
    .data(quotas, ({ kind }) => kind)
    .join((enter) => {
      const line = enter.append('g');
      line.append('line').attr('class', 'fv-quota-line').attr('stroke-dasharray', '8, 8');
      // The dashes are too thin to tap, so an invisible line receives the pointer events.
      line.append('line').attr('class', 'fv-quota-background').attr('stroke', 'transparent');
      return line;
    })
    .attr('class', ({ kind }) => `fv-${kind}`)
    .attr('transform', ({ val }) => translation(0, getY(val)))
    .on('mouseover', (e: MouseEvent, quota) => tell(quota, e))
    .on('mousemove', (e: MouseEvent, quota) => tell(quota, e))
    .on('mouseout', (e: MouseEvent) => tell(undefined, e))
    .selectChildren('line')
    .attr('x2', width);

  const texts = keepChild(axisGroup, 'g', 'fv-quota-values')
    .selectChildren<SVGTextElement, Quota>('text')
    .data(quotas, ({ kind }) => kind)
    .join('text')
    .attr('class', ({ kind }) => `fv-${kind}-value`)
    .attr('dy', '.36em')
    .attr('text-anchor', isMirrored ? 'start' : 'end')
    .attr('x', -axis.tickPadding())
    .attr('y', ({ val }) => getY(val))
    .text(({ text }) => text);

  const [first] = texts.nodes();
  const height = first ? Math.round(getTextBBox(toNode(first)).height / 1.15) : 0;
  const isNear = (y: number, { val }: Quota) => Math.abs(getY(val) - y) <= height;
  texts.attr('opacity', ({ val }, index) =>
    quotas.slice(0, index).some((other) => isNear(getY(val), other)) ? 0 : 1,
  );
  axisGroup
    .selectAll<SVGGElement, { place: number }>('.tick, .fv-axisMaxMin')
    .attr('opacity', (label) => (quotas.some((quota) => isNear(label.place, quota)) ? 0 : null));
}
