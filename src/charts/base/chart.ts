import { type Dispatch, dispatch } from 'd3-dispatch';
import { select } from 'd3-selection';
import { type Headers, headers } from '../parts/headers';
import type { Menu, MenuEntry } from '../parts/menu';
import { type ChartStrings, language, type StringChanges } from '../parts/strings';
import * as tooltip from '../parts/tooltip';
import type { Gravity } from '../parts/tooltip-place';
import type { SeriesRule } from '../utility/colours';
import { translation } from '../utility/geometry';
import { displayNoData } from '../utility/message';
import { optionsFunc } from '../utility/options';
import { type Accessors, accessors, type Forwarded, forward } from './accessors';
import { type Activation, isActive } from './activation';
import type {
  ChartData,
  ChartProperties,
  ChartSeries,
  ChartState,
  Direction,
  Margin,
  PreparedSeries,
} from './chart-data';
import { type ColorOptions, getColorRules } from './colour-modes';
import { type Drawable, keepChild, type Node, toNode } from './selections';

/** What a drawing model tells of the pointer on its elements. */
export type ElementEvents<Told> = {
  chartClick: [];
  elementClick: [event: Told];
  elementDblClick: [event: Told];
  elementMouseover: [event: Told];
  elementMouseout: [event?: Told];
  elementMousemove: [e: MouseEvent];
};

/** What a chart tells its callers, and hears from them. */
export type ChartEvents<Told> = {
  chartClick: [];
  elementClick: [event: Told];
  tooltipShow: [event: Told];
  tooltipMove: [e: MouseEvent];
  tooltipHide: [];
  stateChange: [state: ChartState];
  changeState: [state: ChartState];
};

interface ChartSettings<Self, Told> {
  margin: Margin;
  /** The size of the element is taken where none is set. */
  width: number | undefined;
  height: number | undefined;
  tooltips: boolean;
  /** Gives the HTML of a tooltip, in which every value is escaped. */
  tooltipContent: (event: Told, properties: ChartProperties) => string;
  state: ChartState;
  strings: ChartStrings;
  direction: Direction;
  duration: number;
  delay: number;
  /** Hears of clicks, with what `describeClick` of this kind of chart adds. */
  seriesClick: (data: unknown[], event: Told, chart: Self, detail?: unknown) => void;
}

interface ChartInputs {
  margin: Partial<Margin>;
  strings: StringChanges;
}

type HeadersAccessor = 'showTitle' | 'showControls' | 'showLegend';

/** What every chart offers. It is called on SVG elements that are bound to their data. */
export interface Chart<Self, Told, Item = ChartSeries>
  extends Accessors<ChartSettings<Self, Told>, Self, ChartInputs>,
    Forwarded<Headers, HeadersAccessor, Self> {
  (elements: Drawable<SVGSVGElement, ChartData<Item>>): void;
  dispatch: Dispatch<object, ChartEvents<Told>>;
  legend: Menu;
  controls: Menu;
  /** The element of the latest drawing. */
  container: SVGSVGElement | undefined;
  /** Draws again from the data. */
  update(): void;
  /** Lays out again, for another size, what is drawn. */
  render(): void;
  colorData(mode: string, options?: ColorOptions): Self;
  options(options?: Record<string, unknown>): Self;
}

/** What a chart needs of the model that draws its plot. */
interface MainModel<Told> {
  dispatch: Dispatch<object, ElementEvents<Told>>;
  id(): string | number;
  color(): SeriesRule;
  color(rule: SeriesRule): unknown;
  fill(rule: SeriesRule): unknown;
  classes(rule: SeriesRule): unknown;
  direction(direction: Direction): unknown;
  duration(duration: number): unknown;
  delay(delay: number): unknown;
}

/** The room for the plot, below the headers. */
export interface Plot {
  wrap: Node;
  width: number;
  height: number;
  /** How high the headers are. */
  top: number;
}

export interface PreparedData<Series> {
  /** All series, as the legend shows them. */
  all: PreparedSeries[];
  /** Those that aren't switched off. */
  drawn: Series[];
}

/** What one kind of chart adds to all that charts have in common. */
export interface ChartKind<Self, Item, Series, Told, Flags> {
  /** Gives the chart itself, which doesn't exist yet when its parts are made. */
  self: () => Self;
  model: MainModel<Told>;
  /** Names the groups of the drawing: "fv-chart-pie". */
  type(): string;
  /** The classes of the groups between the title and the menus, in order. */
  layers(): string[];
  /** Completes the data in place. Without series to draw, a message takes the place of the chart. */
  prepare(data: Required<ChartData<Item>>): PreparedData<Series>;
  /** Draws the plot into the layers. */
  draw(plot: Plot, series: Series[]): void;
  tooltipContent(event: Told, properties: ChartProperties): string;
  /** The side of the tooltip on which the pointer is, when it isn't below. */
  getGravity?(event?: Told): Gravity;
  /** Adds to an event what only the chart knows, like the group of a point. */
  completeEvent?(event: Told): void;
  /** What listeners of clicks get in place of all series, and besides. */
  describeClick?(): { data?: unknown[]; detail?: unknown };
  gradientFill?(options: ColorOptions): SeriesRule;
  /** Makes what lets series stand out; nothing when they can't. */
  activate(getData: () => ChartSeries[], getState: () => ChartState): Flags;
  /** What the legend names, when it isn't all series. */
  getLegend?(): MenuEntry[];
  /** Choices above the plot, and what happens when one is taken. */
  getControls?(): MenuEntry[];
  choose?(control: MenuEntry): void;
  /** Takes over what only this kind of chart can switch. */
  changeState?(state: ChartState): void;
  /** Whether setting the state tells "stateChange". */
  tellsState?: boolean;
}

/** A lower plot can't be read. */
const LEAST_PLOT_HEIGHT = 100;
const USUAL_WIDTH = 960;
const USUAL_HEIGHT = 400;

/** The part that all charts share: reading the data, headers, layout, events, messages. */
export function createChart<
  Self extends Chart<Self, Told, Item>,
  Item,
  Series extends PreparedSeries,
  Told extends { e: MouseEvent },
  Flags extends Partial<Activation>,
>(kind: ChartKind<Self, Item, Series, Told, Flags>) {
  const { self, model } = kind;
  const settings: ChartSettings<Self, Told> = {
    margin: { top: 10, right: 10, bottom: 10, left: 10 },
    width: undefined,
    height: undefined,
    tooltips: true,
    tooltipContent: kind.tooltipContent,
    state: {},
    strings: language(),
    direction: 'ltr',
    duration: 0,
    delay: 0,
    seriesClick: () => {},
  };
  const band = headers();
  const events = dispatch<object, ChartEvents<Told>>(
    'chartClick',
    'elementClick',
    'tooltipShow',
    'tooltipMove',
    'tooltipHide',
    'stateChange',
    'changeState',
  );
  let properties: ChartProperties = {};
  let prepared: PreparedData<Series> = { all: [], drawn: [] };
  let shownTooltip: HTMLElement | undefined;
  const activation = kind.activate(
    () => prepared.all,
    () => settings.state,
  );

  function draw(container: SVGSVGElement, { properties: given = {}, data = [] }: ChartData<Item>): void {
    self().container = container;
    properties = given;
    prepared = kind.prepare({ properties, data });
    noteDisabled();
    render();
  }

  function render(): void {
    const { container } = self();
    if (!container) return;
    const { strings, margin, direction } = settings;
    const chart = toNode(container);
    // A click beside the bars closes open menus.
    chart.on('click.chart', (event: Event) => {
      event.stopPropagation();
      events.call('chartClick', self());
    });
    const title = properties.title ?? '';
    chart.attr('role', 'group').attr('aria-label', title || prepared.all.map(({ key }) => key).join(', '));
    if (prepared.drawn.length === 0) {
      showMessage(chart, strings.noData);
      return;
    }
    displayNoData(true, chart);
    const { width, height } = getSize(container);
    const room = { width: width - margin.left - margin.right, height: height - margin.top - margin.bottom };
    const wrap = keepStructure(chart);
    wrap.attr('direction', direction).style('--duration', `${settings.duration}ms`);
    wrap.select('.fv-background').attr('width', width).attr('height', height);
    band
      .chart({ margin: () => margin, id: () => model.id() })
      .title(title)
      .controlsData(kind.getControls?.() ?? [])
      .legendData(kind.getLegend?.() ?? prepared.all)
      .strings(strings)
      .direction(direction)
      .width(room.width)
      .height(room.height);
    chart.call(band);
    const top = band.getHeight();
    if (room.height - top < LEAST_PLOT_HEIGHT) {
      showMessage(chart, strings.displayError);
      return;
    }
    model.direction(direction);
    model.duration(settings.duration);
    model.delay(settings.delay);
    kind.draw({ wrap, width: room.width, height: room.height - top, top }, prepared.drawn);
  }

  /** The groups of a drawing, from the ground up: open menus lie over the plot. */
  function keepStructure(chart: Node): Node {
    const { margin } = settings;
    const wrap = keepChild(chart, 'g', 'fv-chart-wrap').attr(
      'class',
      `fv-chart-wrap fv-chart-${kind.type()}`,
    );
    wrap.attr('transform', translation(margin.left, margin.top));
    keepChild(wrap, 'defs', 'fv-defs');
    keepChild(keepChild(wrap, 'g', 'fv-background-wrap'), 'rect', 'fv-background')
      .attr('x', -margin.left)
      .attr('y', -margin.top)
      .attr('fill', '#FFF');
    for (const layer of ['fv-title-wrap', ...kind.layers(), 'fv-controls-wrap', 'fv-legend-wrap']) {
      keepChild(wrap, 'g', layer);
    }
    return wrap;
  }

  function showMessage(chart: Node, message: string): void {
    const { margin } = settings;
    const { width, height } = measure(chart.node());
    const x = (width - margin.left - margin.right) / 2 + margin.left;
    const y = (height - margin.top - margin.bottom) / 2 + margin.top;
    displayNoData(false, chart, message, x, y);
  }

  function getSize(container: SVGSVGElement): { width: number; height: number } {
    const measured = measure(container);
    return {
      width: settings.width || measured.width || USUAL_WIDTH,
      height: settings.height || measured.height || USUAL_HEIGHT,
    };
  }

  function update(): void {
    const { container } = self();
    if (container) select<SVGSVGElement, ChartData<Item>>(container).call(self());
  }

  function noteDisabled(): void {
    settings.state.disabled = prepared.all.map(({ disabled }) => Boolean(disabled));
  }

  /** Switches a series off or on. When none is left, all come back. */
  function toggleSeries(entry: MenuEntry): void {
    const { all } = prepared;
    const series = all.find((each) => each === entry);
    if (!series) return;
    series.disabled = !series.disabled;
    if (all.every(({ disabled }) => disabled)) for (const each of all) each.disabled = false;
    noteDisabled();
    activation.setActiveState?.(series, 'inactive');
    if (!all.some(isActive)) activation.clearActive?.();
    tellState();
  }

  function choose(control: MenuEntry): void {
    if (!kind.choose || !control.disabled) return;
    kind.choose(control);
    tellState();
  }

  function tellState(): void {
    self().update();
    events.call('stateChange', self(), settings.state);
  }

  function applyState(changes: ChartState): void {
    const { all } = prepared;
    const { disabled, active } = changes;
    if (disabled) for (const [index, series] of all.entries()) series.disabled = Boolean(disabled[index]);
    if (active) {
      for (const [index, series] of all.entries()) {
        activation.setActiveState?.(series, active[index] ? 'active' : 'inactive');
      }
      if (!all.some(isActive)) activation.clearActive?.();
    }
    kind.changeState?.(changes);
    self().update();
  }

  function showTooltip(event: Told): void {
    const place = self().container?.parentElement;
    if (!settings.tooltips || !place) return;
    kind.completeEvent?.(event);
    const html = settings.tooltipContent(event, properties);
    shownTooltip = tooltip.show(event.e, html, kind.getGravity?.(event), undefined, place);
  }

  function moveTooltip(event: MouseEvent): void {
    const place = self().container?.parentElement;
    if (shownTooltip && place) tooltip.position(place, shownTooltip, event, kind.getGravity?.());
  }

  function hideTooltip(): void {
    if (!settings.tooltips) return;
    shownTooltip = undefined;
    tooltip.cleanup();
  }

  function click(event: Told): void {
    kind.completeEvent?.(event);
    events.call('chartClick', self());
    const { data = prepared.all, detail } = kind.describeClick?.() ?? {};
    settings.seriesClick(data, event, self(), detail);
  }

  function closeMenus(): void {
    for (const menu of [band.controls, band.legend])
      if (menu.enabled()) menu.dispatch.call('closeMenu', menu);
  }

  function colorData(mode: string, options: ColorOptions = {}): Self {
    const { color, classes } = getColorRules(mode, options);
    model.color(color);
    model.fill((options.gradient && kind.gradientFill?.(options)) || color);
    model.classes(classes);
    band.legend.classes(classes);
    return self();
  }

  band.legend.color((entry, index) => model.color()(entry, index));
  // The suffix leaves callers free to listen to the same events.
  model.dispatch.on('elementMouseover.chart', (event) => events.call('tooltipShow', self(), event));
  model.dispatch.on('elementMousemove.chart', (event) => events.call('tooltipMove', self(), event));
  model.dispatch.on('elementMouseout.chart', () => events.call('tooltipHide', self()));
  model.dispatch.on('elementClick.chart', click);
  events.on('tooltipShow.chart', showTooltip);
  events.on('tooltipMove.chart', moveTooltip);
  events.on('tooltipHide.chart', hideTooltip);
  events.on('chartClick.chart', closeMenus);
  events.on('changeState.chart', applyState);
  band.legend.dispatch.on('legendClick.chart', toggleSeries);
  band.controls.dispatch.on('legendClick.chart', choose);

  return {
    /** The settings and the data of the latest drawing, for the kind of chart. */
    settings,
    headers: band,
    activation,
    draw: (elements: Drawable<SVGSVGElement, ChartData<Item>>) => {
      elements.each(function (data) {
        draw(this, data);
      });
    },
    members: {
      ...accessors(settings, self, {
        margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
        strings: language,
        state: (state: ChartState) => {
          settings.state = state;
          if (kind.tellsState) events.call('stateChange', self(), state);
          return state;
        },
      }),
      ...forward(band, ['showTitle', 'showControls', 'showLegend'], self),
      dispatch: events,
      legend: band.legend,
      controls: band.controls,
      container: undefined,
      update,
      render,
      colorData,
      options: (options?: Record<string, unknown>) => {
        optionsFunc.call(self(), options);
        return self();
      },
    },
  };
}

/** The size of an element in whole pixels; 0 where the page tells none. */
function measure(element: SVGGraphicsElement | null): { width: number; height: number } {
  const { width = '', height = '' } = element ? getComputedStyle(element) : {};
  return { width: Number.parseInt(width, 10) || 0, height: Number.parseInt(height, 10) || 0 };
}
