import { type Accessors, accessors } from '../base/accessors';
import type { Margin } from '../base/chart-data';
import { keepChild, type Node, setBox } from '../base/selections';
import type { Axis } from '../parts/axis';
import { alongLargerAxis, onPan, type PanStep } from '../parts/pan';
import { translation } from '../utility/geometry';

interface ScrollerSettings {
  id: string | number;
  vertical: boolean;
  /** The size of the plot, and the length that its groups need. */
  width: number;
  height: number;
  minDimension: number;
  margin: Margin;
  /** Called for each movement of a drag. It calls `pan`. */
  panHandler: () => void;
  /** Whether the groups need more space than the plot has. */
  enable: boolean;
}

type OverflowHandler = (movement: number) => void;

/** Lets the user drag the bars along their axis if they need more space than the plot has. */
export interface Scroller extends Accessors<ScrollerSettings, Scroller, { margin: Partial<Margin> }> {
  /** Receives the elements of a chart: the container, its new part (not needed), the part that scrolls, and the axis. */
  (wrap: Node, newWrap: Node, scrollWrap: Node, axis: Axis): void;
  /** Turns dragging on or off, with the clip path and the shadows. */
  render(): void;
  /** Updates the edges, and applies the offset as far as possible. Returns the new offset. */
  resize(offset: number, overflowHandler: OverflowHandler): number;
  /** Moves the bars as the user drags them, but not below this offset. Returns the new one, or 0 if nobody drags them. */
  pan(limit: number): number;
}

/** The shadows at the edges of the plot, with their depths. White ones cover them at both ends of the bars. */
const SHADOWS = [
  { kind: 'back', end: 'prev', depth: 7, stops: ['#000', 0.3, '#FFF', 0] },
  { kind: 'back', end: 'more', depth: 7, stops: ['#FFF', 0, '#000', 0.3] },
  { kind: 'fore', end: 'prev', depth: 20, stops: ['#FFF', 1, '#FFF', 0] },
  { kind: 'fore', end: 'more', depth: 20, stops: ['#FFF', 0, '#FFF', 1] },
] as const;

type Shadow = (typeof SHADOWS)[number];

/** The initial offset of the bars. It hides the shadow at the first edge. */
const REST = -1;

export function scroller(): Scroller {
  const settings: ScrollerSettings = {
    id: '',
    vertical: true,
    width: 0,
    height: 0,
    minDimension: 0,
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
    panHandler: () => {},
    enable: false,
  };
  let offset = 0;
  let overflow: OverflowHandler = () => {};
  let parts: { wrap: Node; scrollWrap: Node; axis: Axis } | undefined;
  /** The movement that the pan handler is called for. */
  let step: PanStep | undefined;

  function moveTo(wanted: number, limit: number): number {
    offset = settings.enable ? Math.min(REST, Math.max(limit, wanted)) : 0;
    if (!parts) return offset;
    const { wrap, scrollWrap } = parts;
    const place = settings.vertical ? translation(offset, 0) : translation(0, offset);
    wrap.select('.fv-fore-shadow-wrap').attr('transform', place);
    scrollWrap.select('.fv-bars-wrap').attr('transform', place);
    scrollWrap.select('.fv-axis-x .fv-axis').attr('transform', place);
    clipLabels();
    return offset;
  }

  /** The first label can be wider than its bars. Beside the plot, it is only visible until it is dragged away. */
  function clipLabels(): void {
    const { width, height, margin } = settings;
    const beside = Math.max(0, margin.left + offset);
    const labels = parts?.wrap.select<SVGGraphicsElement>('.fv-scroll-labels');
    if (labels) setBox(labels, -beside, height, width + beside, margin.bottom);
  }

  function handlePan(movement: PanStep): void {
    step = movement;
    settings.panHandler();
    step = undefined;
  }

  function pan(limit: number): number {
    if (!step) return 0;
    const wanted = offset + alongLargerAxis(step);
    const before = offset;
    moveTo(wanted, limit);
    // At either end, let the page scroll.
    if (offset !== before) step.event.preventDefault();
    if (wanted > 0 || wanted < limit) overflow(Math.abs(step.y) > Math.abs(step.x) ? step.y : 0);
    return offset;
  }

  function resize(wanted: number, overflowHandler: OverflowHandler): number {
    overflow = overflowHandler;
    render();
    layOut();
    const { vertical, width, height, minDimension } = settings;
    return moveTo(wanted, (vertical ? width : height) - minDimension);
  }

  const keepTarget = (background: Node) => keepChild(background, 'rect', 'fv-scroll-target');

  const keepShadow = (background: Node, { kind, end }: Shadow) =>
    keepChild(keepChild(background, 'g', `fv-${kind}-shadow-wrap`), 'rect', `fv-${kind}-shadow-${end}`);

  function render(): void {
    if (!parts) return;
    const { id, enable, vertical } = settings;
    const { wrap, scrollWrap } = parts;
    const background = wrap.select<SVGGraphicsElement>('.fv-background-wrap');
    const target = keepTarget(background).attr('fill', 'transparent');
    for (const area of [target, scrollWrap]) onPan(area, vertical ? 'x' : 'y', enable ? handlePan : null);
    scrollWrap.attr('clip-path', enable ? `url(#fv-edge-clip-scroll-${id})` : null);
    for (const shadow of SHADOWS) {
      const name = `fv-${shadow.kind}-gradient-${shadow.end}-${id}`;
      const fill = enable ? `url(#${name})` : 'transparent';
      keepShadow(background, shadow).attr('fill', fill).attr('pointer-events', 'none');
      const gradient = keepGradient(keepChild(wrap, 'defs', 'fv-defs'), name, shadow.stops);
      gradient.attr('x2', vertical ? 1 : 0).attr('y2', vertical ? 0 : 1);
    }
  }

  /** Positions the drag area, the clip path of the bars, and the shadows that hint at more content. */
  function layOut(): void {
    if (!parts) return;
    const { id, vertical, width, height, margin, minDimension } = settings;
    const { wrap, axis } = parts;
    const background = wrap.select<SVGGraphicsElement>('.fv-background-wrap');
    const title = axis.labelThickness() + axis.tickPadding() / 2;
    const beside = margin[axis.orient()] - title;
    const [left, top] = [vertical ? margin.left : title, margin.top];
    const size = { width: width + (vertical ? 0 : beside), height: height + (vertical ? beside : 0) };
    setBox(keepTarget(background), left, top, size.width, size.height);

    const definitions = keepChild(wrap, 'defs', 'fv-defs');
    const mask = keepChild(definitions, 'clipPath', 'fv-scroll-mask').attr('id', `fv-edge-clip-scroll-${id}`);
    const bars = keepChild(mask, 'rect', 'fv-scroll-bars');
    if (vertical) {
      setBox(bars, 2, 0, width - 2, height);
      keepChild(mask, 'rect', 'fv-scroll-labels');
    } else setBox(bars, -margin.left, 2, width + margin.left, height - 2);

    const length = vertical ? width : height;
    const starts = {
      back: { prev: 0, more: length - 5 },
      fore: { prev: 1, more: minDimension - 17 },
    };
    for (const shadow of SHADOWS) {
      const start = starts[shadow.kind][shadow.end];
      const box = keepShadow(background, shadow);
      if (vertical) setBox(box, left + start, top, shadow.depth, size.height);
      else setBox(box, left, top + start, size.width, shadow.depth);
    }
  }

  const self: Scroller = Object.assign(
    (wrap: Node, _newWrap: Node, scrollWrap: Node, axis: Axis) => {
      parts = { wrap, scrollWrap, axis };
    },
    {
      ...accessors(settings, () => self, {
        margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
      }),
      render,
      resize,
      pan,
    },
  );
  return self;
}

function keepGradient(
  definitions: Node,
  id: string,
  [from, fromOpacity, to, toOpacity]: Shadow['stops'],
): Node {
  const known = definitions.select<SVGGraphicsElement>(`#${CSS.escape(id)}`);
  if (!known.empty()) return known;
  const gradient = definitions
    .append<SVGGraphicsElement>('linearGradient')
    .attr('class', 'fv-scroll-gradient')
    .attr('id', id)
    .attr('x1', 0)
    .attr('y1', 0);
  gradient.append('stop').attr('offset', 0).attr('stop-color', from).attr('stop-opacity', fromOpacity);
  gradient.append('stop').attr('offset', 1).attr('stop-color', to).attr('stop-opacity', toOpacity);
  return gradient;
}
