/*
 * Draws the title, controls and legend above a plot and works out the height of that band. The
 * title comes first, because its height reduces what the menus get and decides where they start.
 * Both menus are then drawn once to learn their needs, arranged in the shared width, and moved to
 * their places. A collapsed legend can move up beside the title if there are no controls. Settings
 * and menus belong to one closure, and getHeight returns the result of the latest drawing.
 */
import { select } from 'd3-selection';
import { type Accessors, accessors } from '../base/accessors';
import type { Direction, Margin } from '../base/chart-data';
import { type Drawable, keepChild, type Node } from '../base/selections';
import { translation } from '../utility/geometry';
import { getTextBBox, stringEllipsify } from '../utility/text';
import { type Align, type Menu, type MenuEntry, menu } from './menu';
import { type ChartStrings, language, type StringChanges } from './strings';

/** What the headers need from their chart. */
interface HeadedChart {
  margin(): Margin;
  id(): string | number;
}

interface HeadersSettings {
  /**
   * Without a chart, the menu ids end after the underscore and the top margin counts as 0.
   */
  chart: HeadedChart | undefined;
  width: number;
  height: number;
  title: string;
  controlsData: MenuEntry[];
  legendData: MenuEntry[];
  /**
   * Drawing with an empty title sets this to false, and it stays so until it is set again.
   */
  showTitle: boolean;
  showControls: boolean;
  showLegend: boolean;
  alignControls: Align;
  alignLegend: Align;
  direction: Direction;
  strings: ChartStrings;
}

/** The area above a plot: title, controls and legend. */
export interface Headers extends Accessors<HeadersSettings, Headers, { strings: StringChanges }> {
  (charts: Drawable<SVGGraphicsElement, unknown>): void;
  controls: Menu;
  legend: Menu;
  /**
   * Before the first drawing, this is the least height.
   */
  getHeight(): number;
}

/** The height of the area without any menu. */
const LEAST_HEIGHT = 10;
/**
 * The least distance between the title and a legend link on the same line.
 */
const LINK_GAP = 6;

export function headers(): Headers {
  const settings: HeadersSettings = {
    chart: undefined,
    width: 960,
    height: 500,
    title: '',
    controlsData: [],
    legendData: [],
    showTitle: false,
    showControls: false,
    showLegend: false,
    alignControls: 'left',
    alignLegend: 'right',
    direction: 'ltr',
    strings: language(),
  };
  const controls = menu().color(({ color }) => color ?? '#444');
  const legend = menu();
  let bandHeight = LEAST_HEIGHT;

  function draw(chart: Node): void {
    const { width, height, direction, strings } = settings;
    const isMirrored = direction === 'rtl';
    // Title and menus go inside this element, so the chart has to create it before it draws its
    // headers.
    const wrap = chart.select<SVGGraphicsElement>('.fv-chart-wrap');
    const chartId = settings.chart?.id() ?? '';
    const marginTop = settings.chart?.margin().top ?? 0;
    settings.showTitle &&= settings.title !== '';
    const title = drawTitle(keepChild(wrap, 'g', 'fv-title-wrap'), chart);

    // A hidden menu is still called, but without entries, so that both go through the same steps.
    const prepare = (kind: 'controls' | 'legend', part: Menu, entries: MenuEntry[], align: Align) => {
      const group = keepChild(wrap, 'g', `fv-${kind}-wrap`);
      part
        .id(`${kind}_${chartId}`)
        .strings(strings[kind])
        .align(align)
        .height(height - title.height)
        .direction(direction);
      // The menu reads its entries from the datum, so that has to be set first. The needed width
      // is asked for after the call.
      group.datum(entries).call(part);
      return { part, group, needed: part.calcMaxWidth() };
    };
    const { controlsData, legendData, alignControls, alignLegend } = settings;
    const controlsBox = prepare(
      'controls',
      controls,
      settings.showControls ? controlsData : [],
      alignControls,
    );
    const legendBox = prepare('legend', legend, settings.showLegend ? legendData : [], alignLegend);

    // Both menus share the width in proportion to their needs.
    const share = width / (controlsBox.needed + legendBox.needed || 1);
    // Needs of 300 and 900 in a width of 600 give a share of 0.5, so the controls are offered 150.
    // If neither needs space, the divisor 1 avoids dividing by 0.
    controls.arrange(Math.floor(controlsBox.needed * share), width / 2);
    // With controls, the legend gets what they really left over, so they have to be arranged
    // before it.
    const legendWidth =
      controlsBox.needed > 0 ? width - controls.width() : Math.floor(legendBox.needed * share);
    legend.arrange(legendWidth);

    // Without a title, a menu moves up by its own top margin, and getRoom leaves the same margin
    // out of the height.
    const getTop = (part: Menu) =>
      settings.showTitle ? title.height - marginTop + title.top : -part.margin().top;
    const getRoom = ({ part, needed }: typeof legendBox) =>
      needed > 0 ? part.height() - (settings.showTitle ? 0 : part.margin().top) : 0;

    const controlsLeft = isMirrored ? width - controls.width() : 0;
    controlsBox.group.attr('transform', translation(controlsLeft, getTop(controls)));
    let legendTop = getTop(legend);
    let legendRoom = getRoom(legendBox);
    // With a width of 600 and a title of 450, 600 - 450 - 6 leaves 144 pixels, and the link has to
    // be narrower than that.
    const isOnTitleLine =
      settings.showTitle &&
      controlsBox.needed === 0 &&
      legend.collapsed() &&
      width - title.width - LINK_GAP > legend.getLinkWidth();
    if (isOnTitleLine) {
      legendTop = title.height - legend.height() / 2 - legend.getLineHeight() / 2 - (marginTop - title.top);
      // The link shares the line of the title, so only its bottom margin adds height.
      legendRoom = legend.margin().bottom;
    }
    // An open, centred legend starts at 0, as does any legend in right-to-left charts. Others end
    // at the right edge.
    const isAtStart = isMirrored || (!legend.collapsed() && legend.align() === 'center');
    const legendLeft = isAtStart ? 0 : width - legend.width();
    legendBox.group.attr('transform', translation(legendLeft, legendTop));
    // The menus stand side by side, so only the taller one counts. A title of 20 without menus
    // gives 30.
    bandHeight = title.height + Math.max(getRoom(controlsBox), legendRoom, LEAST_HEIGHT);
  }

  // Starts from an empty group each time, so a title that was switched off disappears. Its
  // measurements of 0 then leave the menus' places unchanged.
  function drawTitle(group: Node, chart: Node): { width: number; height: number; top: number } {
    group.selectChildren().remove();
    if (!settings.showTitle) return { width: 0, height: 0, top: 0 };
    const text = group
      .append<SVGGraphicsElement>('text')
      .attr('class', 'fv-title')
      .attr('x', settings.direction === 'rtl' ? settings.width : 0)
      .attr('y', 0)
      .attr('dy', '.75em')
      .attr('text-anchor', 'start')
      .attr('stroke', 'none')
      .attr('fill', 'black')
      .text(settings.title);
    const isTooWide = getTextBBox(text).width > settings.width;
    if (isTooWide) text.text(stringEllipsify(settings.title, group, settings.width));
    // Measured again, since shortening changes the width. The top is relative to the chart,
    // because its position on the page doesn't matter.
    const { width, height, top } = getTextBBox(text, true);
    return { width, height, top: top - getTextBBox(chart, true).top };
  }

  const self: Headers = Object.assign(
    (charts: Drawable<SVGGraphicsElement, unknown>) => {
      charts.each(function () {
        draw(select(this));
      });
    },
    {
      ...accessors(settings, () => self, { strings: language }),
      controls,
      legend,
      // A function, because each drawing gives bandHeight a new value.
      getHeight: () => bandHeight,
    },
  );
  return self;
}
