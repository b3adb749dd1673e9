/*
 * Draws a hierarchy as linked cards that can be collapsed, moved and zoomed. Drawing stores the
 * element and its data, and each update lays out the shown part again, joins links and cards to it
 * by node id, and fits the result into the container. The settings, the latest places and the
 * finished card contents live in one closure that all methods share. A click on a button changes
 * the data of its node and then updates with that node as the source of the animation. Methods
 * that redraw do nothing before the first drawing.
 */
import { type Dispatch, dispatch } from 'd3-dispatch';
import type { Selection } from 'd3-selection';
import { linkHorizontal, linkVertical } from 'd3-shape';
import { type ZoomBehavior, zoom, zoomIdentity, zoomTransform } from 'd3-zoom';
import { type Accessors, accessors } from '../base/accessors';
import type { Margin } from '../base/chart-data';
import { createId } from '../base/ids';
import { type Drawable, keepChild, type Node, onPress, setBox, toNode } from '../base/selections';
import { type ColorInput, defaultColor, getColor, type SeriesRule } from '../utility/colours';
import { translation } from '../utility/geometry';
import { optionsFunc } from '../utility/options';
import { findNode, fitInto, layOutTree, type TreeData, type TreeNode, toggle, unfold } from './tree-layout';

interface TreeSettings {
  id: string | number;
  margin: Margin;
  nodeSize: { width: number; height: number };
  /** The radius of the button that collapses a node, and the padding of a card. */
  radius: number;
  duration: number;
  zoomExtents: { min: number; max: number };
  horizontal: boolean;
  /** Draws the content of a card, once for each node. */
  nodeRenderer: (content: Node, node: TreeNode, width: number, height: number) => unknown;
  nodeClick: (node: TreeNode) => void;
  nodeCallback: (node: TreeNode) => void;
  zoomCallback: (scale: number) => void;
  getId: (node: TreeNode) => string | number | undefined;
  /** Returns the id of the element with the content of a card. */
  getCardId: (node: TreeNode) => string;
  /** Return the position of a node in the drawing. */
  x: (node: TreeNode) => number;
  y: (node: TreeNode) => number;
  /** Accepted for compatibility with other charts, but has no effect. */
  width: number | undefined;
  height: number | undefined;
  showLabels: boolean;
  color: SeriesRule;
  fill: SeriesRule;
  useClass: boolean;
  nodeImgPath: string;
}

interface TreeInputs extends Record<'color' | 'fill', ColorInput> {
  y: TreeSettings['y'] | number;
}

/** A tree has no tooltips. But the app asks every chart to hide them. */
type TreeEvents = Record<
  'chartClick' | 'elementClick' | 'elementDblClick' | 'elementMouseover' | 'elementMouseout' | 'tooltipHide',
  []
>;

/** Shows a hierarchy as cards. The user can collapse, move and zoom it. */
export interface TreeChart extends Accessors<TreeSettings, TreeChart, TreeInputs> {
  (elements: Drawable<SVGSVGElement, TreeData>): void;
  dispatch: Dispatch<object, TreeEvents>;
  options(options?: Record<string, unknown>): TreeChart;
  /** Redraws the tree. With a source, new cards come out of that node, and others disappear in it. */
  update(source?: TreeNode): void;
  render(): void;
  /** Fits the whole tree into its container. */
  resize(): void;
  setZoom(): void;
  unsetZoom(): void;
  resetZoom(): void;
  /** Zooms around the center within the limits, and returns the scale. */
  zoomLevel(scale: number): number;
  zoomStep(change: number): number;
  zoomScale(): number;
  /** "horizontal" draws the tree from left to right. Any other value switches between the two directions. */
  orientation(name: string): void;
  /** Shows a node and everything below it. Does nothing if the node doesn't exist. */
  filter(id: string | number): void;
  showall(): void;
}

interface Place {
  x: number;
  y: number;
}

/** The node that the user has collapsed or expanded: its place before the change, and afterwards. */
interface Source {
  before: Place;
  after: Place;
}

export function treeChart(): TreeChart {
  const settings: TreeSettings = {
    id: createId(),
    margin: { top: 10, right: 10, bottom: 10, left: 10 },
    nodeSize: { width: 100, height: 50 },
    radius: 6,
    duration: 0,
    zoomExtents: { min: 0.25, max: 2 },
    horizontal: false,
    nodeRenderer: () => '<div class="fv-tree-node"></div>',
    nodeClick: () => {},
    nodeCallback: () => {},
    zoomCallback: () => {},
    getId: ({ id, data }) => id ?? data.id,
    getCardId: (node) => `card-${getKey(node)}`,
    // The layout is the same for both directions of reading, so the axes are swapped here. The
    // setting is read at each call, which lets a change of direction work without new functions.
    x: ({ x, y }) => (settings.horizontal ? y : x),
    y: ({ x, y }) => (settings.horizontal ? x : y),
    width: undefined,
    height: undefined,
    showLabels: true,
    color: defaultColor(),
    // Looks up the colour at each call, so a colour set later also applies to the fill.
    fill: (item, index) => settings.color(item, index),
    useClass: false,
    nodeImgPath: '../img/',
  };
  const events = dispatch<object, TreeEvents>(
    'chartClick',
    'elementClick',
    'elementDblClick',
    'elementMouseover',
    'elementMouseout',
    'tooltipHide',
  );
  /** The content of the cards by node id. A card that reappears gets its previous content. */
  const contents = new Map<unknown, Node>();
  /** The places in the latest drawing by node id. */
  let places = new Map<string, Place>();
  let chart: Node | undefined;
  let root: TreeData = {};
  // Either the whole tree or the part chosen by a filter. Updates draw this one, while filters
  // search the root.
  let shownRoot: TreeData = root;
  const zooming: ZoomBehavior<SVGGraphicsElement, unknown> = zoom<SVGGraphicsElement, unknown>();

  const moveTo = ({ x, y }: Place) => translation(x, y);
  const getWrap = (parent: Node) => keepChild(parent, 'g', 'fv-chart-wrap fv-chart-tree');
  const getTree = (parent: Node) =>
    keepChild(keepChild(getWrap(parent), 'g', 'fv-tree-wrap'), 'g', 'fv-wrap fv-tree');
  const getPlace = (node: TreeNode) => ({ x: settings.x(node), y: settings.y(node) });
  const getKey = (node: TreeNode) => String(settings.getId(node));
  // Contains both ends, such as "link-1-2", and serves as the id of the element and as the key of
  // the join.
  const getLinkId = (node: TreeNode) => `link-${node.parent ? getKey(node.parent) : 0}-${getKey(node)}`;

  function getRoom() {
    const { margin } = settings;
    // Before the first drawing the size counts as 0. The limits below keep the room at 1 or more,
    // even if the margins are larger than the element.
    const { clientWidth = 0, clientHeight = 0 } = chart?.node() ?? {};
    return {
      width: Math.max(1, clientWidth - margin.left - margin.right),
      height: Math.max(1, clientHeight - margin.top - margin.bottom),
    };
  }

  function draw(element: SVGSVGElement, data: TreeData): void {
    chart = toNode(element);
    root = data;
    // New data ends an earlier filter.
    shownRoot = data;
    const wrap = getWrap(chart).style('--duration', `${settings.duration}ms`);
    const moved = keepChild(wrap, 'g', 'fv-tree-wrap');
    const { min, max } = settings.zoomExtents;
    // Zooming moves the outer group, and fitting moves the group inside it, so neither overwrites
    // the other. The listener replaces that of an earlier drawing, and the limits are read again
    // each time.
    zooming.scaleExtent([min, max]).on('zoom', ({ transform }) => {
      moved.attr('transform', String(transform));
      settings.zoomCallback(transform.k);
    });
    self.setZoom();
    self.update();
  }

  function update(toggled?: TreeNode): void {
    if (!chart) return;
    const group = getTree(chart);
    const nodes = layOutTree(shownRoot, settings.nodeSize, settings.horizontal).descendants();
    // The old places have to be kept before the next line replaces them, as animations start from
    // them.
    const former = places;
    places = new Map(nodes.map((node) => [getKey(node), getPlace(node)]));
    for (const node of nodes) {
      const { x: x0, y: y0 } = getPlace(node);
      // The data objects of the caller receive the place of their node as well.
      Object.assign(node.data, { x0, y0 });
    }
    const [before, after] = [former, places].map((each) => toggled && each.get(getKey(toggled)));
    // There is only a source if animations are on and the toggled node is in both drawings.
    // Otherwise shapes appear and disappear at once.
    const source = settings.duration && before && after ? { before, after } : undefined;
    drawLinks(keepChild(group, 'g', 'fv-links'), nodes, source);
    drawCards(keepChild(group, 'g', 'fv-cards'), nodes, source);
    group.classed('fv-moving', Boolean(source));
    // Comes last, and resets the zoom of the user with every update.
    fit();
  }

  function drawLinks(group: Node, nodes: TreeNode[], source?: Source): void {
    const link = (settings.horizontal ? linkHorizontal : linkVertical)<{ from: Place; to: Place }, Place>()
      .source(({ from }) => from)
      .target(({ to }) => to)
      .x(({ x }) => x)
      .y(({ y }) => y);
    const draw = (node: TreeNode) => link({ from: getPlace(node.parent ?? node), to: getPlace(node) });
    // A link from a place to itself has no length, but the same path commands as a full one, so
    // the one can turn into the other.
    const drawAt = (place: Place) => link({ from: place, to: place });
    // Shapes that are about to be removed don't take part. Otherwise a node that is expanded again
    // would reuse them, and the pending removal would delete them. The root is left out because it
    // has no parent.
    const links = group
      .selectChildren<SVGPathElement, TreeNode>(':not(.fv-leaving)')
      .data(nodes.slice(1), getLinkId)
      .join(
        (enter) => {
          const path = enter
            .append('path')
            .attr('class', 'link')
            .attr('id', getLinkId)
            .attr('fill', 'none')
            .attr('stroke', '#bbb');
          return source ? path.attr('d', drawAt(source.before)).attr('opacity', 0) : path;
        },
        (known) => known,
        (gone) => leave(gone, source, ({ after }) => gone.attr('d', drawAt(after))),
      );
    // The order is essential: new links are at their start by now, the browser takes note of it,
    // and only then do they get their final path.
    startFrom(group, source);
    links.attr('d', draw).attr('opacity', 1);
  }

  /** Removes shapes, after they have disappeared in the node that the user has collapsed. */
  function leave<Shape extends SVGElement>(
    gone: Selection<Shape, TreeNode, SVGGraphicsElement, unknown>,
    source: Source | undefined,
    move: (source: Source) => unknown,
  ): void {
    if (!source) {
      gone.remove();
      return;
    }
    gone.classed('fv-leaving', true).attr('opacity', 0);
    move(source);
    // Only the shapes selected now are removed, so those that were added in the meantime stay.
    setTimeout(() => gone.remove(), settings.duration);
  }

  /** Browsers only animate shapes from a place that they know. */
  function startFrom(group: Node, source?: Source): void {
    // The result isn't needed. Asking for it makes the browser compute the layout with the
    // starting positions.
    if (source) group.node()?.getBoundingClientRect();
  }

  function drawCards(group: Node, nodes: TreeNode[], source?: Source): void {
    const { nodeSize, radius, nodeClick, nodeCallback } = settings;
    const { width, height } = nodeSize;
    const cards = group
      .selectChildren<SVGGElement, TreeNode>(':not(.fv-leaving)')
      .data(nodes, getKey)
      .join(
        (enter) => {
          const card = enter
            .append('g')
            .attr('class', 'fv-card')
            .attr('id', (node) => `node-${getKey(node)}`);
          // Added before the content, so that it lies behind it, and so that the selection of a
          // rect below finds this one and not one of the content.
          card.append('rect').attr('class', 'fv-card-box').attr('fill', '#fff').attr('rx', 4);
          card.each(function (node) {
            putContent(this, node);
          });
          const button = card
            .append('g')
            .attr('class', 'fv-expcoll')
            .attr('tabindex', 0)
            .attr('role', 'button');
          button.append('circle').attr('class', 'fv-circ-back');
          button.append('path').attr('stroke', '#fff').attr('stroke-width', 2);
          return source ? card.attr('transform', moveTo(source.before)).attr('opacity', 0) : card;
        },
        (known) => known,
        (gone) => leave(gone, source, ({ after }) => gone.attr('transform', moveTo(after))),
      );
    startFrom(group, source);
    // Known and new cards are treated alike here. Setting the listener again replaces the former
    // one, so a changed nodeClick works after the next update.
    cards
      .attr('transform', (node) => moveTo(getPlace(node)))
      .attr('opacity', 1)
      .on('click', (_event, node) => nodeClick(node));
    // The box is centered on the node. Cards of 100 by 50 with a radius of 6 start at -47, -22 and
    // measure 94 by 44.
    setBox(
      cards.select('rect'),
      -width / 2 + radius / 2,
      -height / 2 + radius / 2,
      width - radius,
      height - radius,
    );
    // The button sits on the edge that faces the children: at 50, 0 for a horizontal tree, and at
    // 0, 25 otherwise. A node without children, shown or collapsed, gets none.
    cards
      .select<SVGGElement>('.fv-expcoll')
      .attr('transform', settings.horizontal ? translation(width / 2, 0) : translation(0, height / 2))
      .attr('display', ({ data }) => (data.children?.length || data._children?.length ? null : 'none'))
      .attr('aria-expanded', ({ data }) => Boolean(data.children))
      .call(onPress, (event, node) => {
        // Otherwise the click would reach the card too and call nodeClick.
        event.stopPropagation();
        toggle(node.data);
        // The node belongs to the layout before the change, but only its key is used to find its
        // old and new place.
        update(node);
      });
    // Selecting a child passes the node of the card on to it, so these functions read the current
    // data.
    cards
      .select('circle')
      .attr('r', radius)
      .attr('fill', ({ data }) => (data._children ? '#777' : '#bbb'));
    // A plus if the node is collapsed, otherwise a minus.
    const reach = radius - 2;
    // A radius of 6 gives a reach of 4: "M-4,0H4" is the minus, and "M0,-4V4" adds the upright
    // stroke of the plus.
    cards
      .select('.fv-expcoll path')
      .attr('d', ({ data }) => `M${-reach},0H${reach}${data._children ? `M0,${-reach}V${reach}` : ''}`);
    // Runs for each shown card with every update, unlike the renderer of the content.
    cards.each((node) => nodeCallback(node));
  }

  /** Draws the content of a card. Adds it to the page first, so that its texts can be measured. */
  function putContent(card: SVGGElement, node: TreeNode): void {
    const { nodeRenderer, nodeSize, radius } = settings;
    const known = contents.get(getKey(node));
    if (known) {
      // Appending an element that is already in the page moves it, so this also takes the content
      // out of a card that is still leaving.
      card.append(known.node() ?? '');
      return;
    }
    const content: Node = toNode(card)
      .append('g')
      .attr('class', 'fv-tree-node-content')
      .attr('id', settings.getCardId(node))
      .attr('transform', translation(radius - nodeSize.width / 2, radius - nodeSize.height / 2));
    contents.set(getKey(node), content);
    // The padding leaves 88 by 32 of a card of 100 by 50: twice the radius is taken off the width,
    // and three times off the height, where the button needs room.
    nodeRenderer(content, node, nodeSize.width - 2 * radius, nodeSize.height - 3 * radius);
  }

  function resize(): void {
    if (!chart) return;
    // An update after a toggle may have set this class, and it stays until something removes it.
    getTree(chart).classed('fv-moving', false);
    fit();
  }

  function fit(): void {
    if (!chart) return;
    // This triggers the zoom listener, so zoomCallback is also called when the user hasn't zoomed.
    self.resetZoom();
    const { margin, nodeSize, radius } = settings;
    // The extent is computed from the layout and not measured in the page, where cards may still
    // be on their way.
    const shown = layOutTree(shownRoot, nodeSize, settings.horizontal).descendants().map(getPlace);
    const [xs, ys] = [shown.map(({ x }) => x), shown.map(({ y }) => y)];
    const [left, top] = [Math.min(...xs) - nodeSize.width / 2, Math.min(...ys) - nodeSize.height / 2];
    // The additional radius at the right and the bottom is for the buttons, which stick out by
    // half. A single card of 100 by 50 at 0, 0 needs 106 by 56.
    const box = {
      left,
      top,
      width: Math.max(...xs) + nodeSize.width / 2 + radius - left,
      height: Math.max(...ys) + nodeSize.height / 2 + radius - top,
    };
    const { x, y, scale } = fitInto(getRoom(), box);
    // The room excludes the margins, so the left and top ones are added again here.
    getTree(chart).attr('transform', `${translation(x + margin.left, y + margin.top)} scale(${scale})`);
  }

  const getZoom = () => {
    const element = chart?.node();
    return element ? zoomTransform(element) : zoomIdentity;
  };

  // The chart is a function that carries its own methods. The accessors get a function that
  // returns it, because the variable has no value yet while this object is built.
  const self: TreeChart = Object.assign(
    (elements: Drawable<SVGSVGElement, TreeData>) => {
      elements.each(function (data) {
        draw(this, data);
      });
    },
    {
      ...accessors<TreeSettings, TreeChart, TreeInputs>(settings, () => self, {
        color: getColor,
        fill: getColor,
        // A fixed number becomes a function, so the rest of the code can always call it.
        y: (given) => (typeof given === 'number' ? () => given : given),
      }),
      dispatch: events,
      options(options?: Record<string, unknown>) {
        optionsFunc.call(self, options);
        return self;
      },
      update,
      render: resize,
      resize,
      setZoom: () => chart?.call(zooming),
      // Only removes the listeners for the user's input. The zoom methods below still work.
      unsetZoom: () => chart?.on('.zoom', null),
      resetZoom: () => chart?.call(zooming.transform, zoomIdentity),
      zoomLevel(scale: number): number {
        chart?.call(zooming.scaleTo, scale);
        // Returns the scale that was really applied: with the default limits, 5 gives 2.
        return getZoom().k;
      },
      zoomStep: (change: number) => self.zoomLevel(getZoom().k + change),
      zoomScale: () => getZoom().k,
      orientation(name: string): void {
        settings.horizontal = name === 'horizontal' || !settings.horizontal;
        update();
      },
      filter(id: string | number): void {
        // Searches from the root, so another part can be chosen while a filter is active.
        const all = layOutTree(root, settings.nodeSize, settings.horizontal);
        shownRoot = findNode(all, (node) => getKey(node) === String(id))?.data ?? shownRoot;
        update();
      },
      showall(): void {
        shownRoot = root;
        unfold(root);
        update();
      },
    },
  );
  return self;
}
