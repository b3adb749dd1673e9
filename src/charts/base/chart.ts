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
import { hideAgain, noteHidden, type Toggle } from './hidden-series';
import { type Drawable, keepChild, type Node, toNode } from './selections';

/** The pointer events of a drawing model. */
export type ElementEvents<Told> = {
  chartClick: [];
  elementClick: [event: Told];
  elementDblClick: [event: Told];
  elementMouseover: [event: Told];
  elementMouseout: [event?: Told];
  elementMousemove: [e: MouseEvent];
  /** The event only describes the element: there is no pointer yet. */
  elementDraw: [event: Told, element: Element];
};

/** The events that a chart sends to its callers, and those that it accepts from them. */
export type ChartEvents<Told> = {
  chartClick: [];
  elementClick: [event: Told];
  tooltipShow: [event: Told];
  tooltipMove: [e: MouseEvent];
  tooltipHide: [];
  stateChange: [state: ChartState];
  changeState: [state: ChartState];
};

/** Nothing happens on a click until the caller of the chart says what. */
const ignoreClick = () => {};

interface ChartSettings<Self, Told> {
  margin: Margin;
  /** If not set, the chart uses the size of its element. */
  width: number | undefined;
  height: number | undefined;
  tooltips: boolean;
  /** Returns the HTML of a tooltip. The function has to escape every value. */
  tooltipContent: (event: Told, properties: ChartProperties) => string;
  state: ChartState;
  /**
   * Remembers which series the user has hidden. The chart changes the set itself. Pass it to the next chart to keep the
   * user's choice when the data is loaded again. Without it, new data only hides what it marks itself.
   */
  hiddenKeys: Set<string> | undefined;
  /** The options above the plot that the user has selected, in order. Pass them on in the same way. */
  selectedOptions: Set<string>;
  strings: ChartStrings;
  direction: Direction;
  duration: number;
  delay: number;
  /** Called on a click. Also receives what the chart's `describeClick` adds. */
  seriesClick: (data: unknown[], event: Told, chart: Self, detail?: unknown) => void;
}

interface ChartInputs {
  margin: Partial<Margin>;
  selectedOptions: Set<string>;
  strings: StringChanges;
}

type HeadersAccessor = 'showTitle' | 'showControls' | 'showLegend';

/** The interface that all charts share. A chart is called with SVG elements that are bound to their data. */
export interface Chart<Self, Told, Item = ChartSeries>
  extends Accessors<ChartSettings<Self, Told>, Self, ChartInputs>,
    Forwarded<Headers, HeadersAccessor, Self> {
  (elements: Drawable<SVGSVGElement, ChartData<Item>>): void;
  dispatch: Dispatch<object, ChartEvents<Told>>;
  legend: Menu;
  controls: Menu;
  /** The element that the chart was last drawn in. */
  container: SVGSVGElement | undefined;
  /** Redraws the chart from its data. */
  update(): void;
  /** Adapts the existing drawing to a new size. */
  render(): void;
  colorData(mode: string, options?: ColorOptions): Self;
  options(options?: Record<string, unknown>): Self;
}

/** What a chart needs from the model that draws its plot. */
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

/** The space for the plot, below the headers. */
export interface Plot {
  wrap: Node;
  width: number;
  height: number;
  /** The height of the headers. */
  top: number;
}

export interface PreparedData<Series> {
  /** All series, as the legend shows them. */
  all: PreparedSeries[];
  /** The series that the user hasn't switched off. */
  drawn: Series[];
}

/** The parts that differ between the kinds of charts. */
export interface ChartKind<Self, Item, Series, Told, Flags> {
  /** Returns the chart. This is a function because the chart doesn't exist yet when its parts are created. */
  self: () => Self;
  model: MainModel<Told>;
  /** The class prefix of the drawing's groups, for example "fv-chart-pie". */
  type(): string;
  /** The classes of the layers between the title and the menus, in order. */
  layers(): string[];
  /** Fills in missing values in the data. If there are no series to draw, the chart shows a message instead. */
  prepare(data: Required<ChartData<Item>>): PreparedData<Series>;
  /** Draws the plot into the layers. */
  draw(plot: Plot, series: Series[]): void;
  tooltipContent(event: Told, properties: ChartProperties): string;
  /** The side of the tooltip that faces the pointer, if it isn't the bottom. */
  getGravity?(event?: Told): Gravity;
  /** Adds data to an event that only the chart knows, such as the group of a point. */
  completeEvent?(event: Told): void;
  /** Replaces the series that click listeners receive, and adds details. */
  describeClick?(): { data?: unknown[]; detail?: unknown };
  gradientFill?(options: ColorOptions): SeriesRule;
  /** In the color mode "data", the stylesheet colors the series that have classes. */
  areSeriesStyled?: boolean;
  /** Creates the object that highlights series. Returns nothing if the chart doesn't support this. */
  activate(getData: () => ChartSeries[], getState: () => ChartState): Flags;
  /** The entries of the legend, if they aren't simply all series. */
  getLegend?(): MenuEntry[];
  /** The series that the user can hide, if they aren't simply all. */
  getToggles?(): Toggle[];
  /** The options above the plot, and what happens when the user selects one. */
  getControls?(): MenuEntry[];
  choose?(control: MenuEntry): void;
  /** Applies state that only this kind of chart has. */
  changeState?(state: ChartState): void;
  /** Whether setting the state fires "stateChange". */
  tellsState?: boolean;
}

/** A plot with less height is unreadable. */
const LEAST_PLOT_HEIGHT = 100;
const USUAL_WIDTH = 960;
const USUAL_HEIGHT = 400;

/** Creates the part that all charts share: it reads the data and handles headers, layout, events and messages. */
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
    hiddenKeys: undefined,
    selectedOptions: new Set(),
    strings: language(),
    direction: 'ltr',
    duration: 0,
    delay: 0,
    seriesClick: ignoreClick,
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
  let items: Item[] | undefined;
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
    if (data !== items && settings.hiddenKeys && hideAgain(getToggles(), settings.hiddenKeys)) {
      // Some charts read the flags from the state.
      noteDisabled();
      prepared = kind.prepare({ properties, data });
    }
    items = data;
    noteDisabled();
    render();
  }

  function render(): void {
    const { container } = self();
    if (!container) return;
    const { strings, margin, direction } = settings;
    const chart = toNode(container);
    // A click outside the bars closes open menus.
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

  /** Creates the groups of a drawing from bottom to top, so that open menus cover the plot. */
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

  function getToggles(): Toggle[] {
    if (kind.getToggles) return kind.getToggles();
    return band.legend.selectable() ? prepared.all.map((series) => [series]) : [];
  }

  /** Hides a series or shows it. If none is left, all of them reappear. */
  function toggle(entry: MenuEntry): PreparedSeries | undefined {
    const { hiddenKeys } = settings;
    const toggles = getToggles();
    const chosen = toggles.find(([each]) => each === entry);
    if (!chosen) return undefined;
    const [series] = chosen;
    for (const each of chosen) each.disabled = !each.disabled;
    if (hiddenKeys) noteHidden(toggles, chosen, hiddenKeys);
    if (toggles.every(([{ disabled }]) => disabled)) {
      for (const each of prepared.all) each.disabled = false;
      hiddenKeys?.clear();
    }
    noteDisabled();
    return series;
  }

  function toggleSeries(entry: MenuEntry): void {
    const { all } = prepared;
    const series = toggle(entry);
    if (!series) return;
    activation.setActiveState?.(series, 'inactive');
    if (!all.some(isActive)) activation.clearActive?.();
    tellState();
  }

  function choose(control: MenuEntry): void {
    if (!kind.choose || !control.disabled) return;
    kind.choose(control);
    const key = String(control.key);
    // The latest one comes last, because it replaces earlier ones.
    settings.selectedOptions.delete(key);
    settings.selectedOptions.add(key);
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

  /** A screen reader says what others see in the tooltip. */
  function label(event: Told, element: Element): void {
    kind.completeEvent?.(event);
    const isButton = settings.seriesClick !== ignoreClick;
    element.role = isButton ? 'button' : 'img';
    if (isButton) element.setAttribute('tabindex', '0');
    element.ariaLabel = tooltip.readText(settings.tooltipContent(event, properties));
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
    const { color, classes } = getColorRules(mode, options, kind.areSeriesStyled);
    model.color(color);
    model.fill((options.gradient && kind.gradientFill?.(options)) || color);
    model.classes(classes);
    band.legend.classes(classes);
    return self();
  }

  band.legend.color((entry, index) => model.color()(entry, index));
  // The suffix keeps this listener separate, so callers can listen to the same events.
  model.dispatch.on('elementMouseover.chart', (event) => events.call('tooltipShow', self(), event));
  model.dispatch.on('elementMousemove.chart', (event) => events.call('tooltipMove', self(), event));
  model.dispatch.on('elementMouseout.chart', () => events.call('tooltipHide', self()));
  model.dispatch.on('elementClick.chart', click);
  model.dispatch.on('elementDraw.chart', label);
  events.on('tooltipShow.chart', showTooltip);
  events.on('tooltipMove.chart', moveTooltip);
  events.on('tooltipHide.chart', hideTooltip);
  events.on('chartClick.chart', closeMenus);
  events.on('changeState.chart', applyState);
  band.legend.dispatch.on('legendClick.chart', toggleSeries);
  band.controls.dispatch.on('legendClick.chart', choose);

  return {
    /** The settings and data of the latest drawing, for the specific chart. */
    settings,
    headers: band,
    activation,
    toggle,
    label,
    draw: (elements: Drawable<SVGSVGElement, ChartData<Item>>) => {
      elements.each(function (data) {
        draw(this, data);
      });
    },
    members: {
      ...accessors(settings, self, {
        margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
        strings: language,
        selectedOptions: (keys: Set<string>) => {
          for (const key of keys) {
            // The report may have become another kind of chart, which has other options.
            const control = kind.choose && kind.getControls?.().find((each) => each.key === key);
            if (control) kind.choose?.(control);
          }
          return keys;
        },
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

/** The size of an element in whole pixels, or 0 if the page doesn't know it. */
function measure(element: SVGGraphicsElement | null): { width: number; height: number } {
  const { width = '', height = '' } = element ? getComputedStyle(element) : {};
  return { width: Number.parseInt(width, 10) || 0, height: Number.parseInt(height, 10) || 0 };
}
