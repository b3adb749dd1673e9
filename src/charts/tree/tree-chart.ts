import { type Dispatch, dispatch } from 'd3-dispatch';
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
  update(): void;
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
    x: ({ x, y }) => (settings.horizontal ? y : x),
    y: ({ x, y }) => (settings.horizontal ? x : y),
    width: undefined,
    height: undefined,
    showLabels: true,
    color: defaultColor(),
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
  let chart: Node | undefined;
  let root: TreeData = {};
  let shownRoot: TreeData = root;
  const zooming: ZoomBehavior<SVGGraphicsElement, unknown> = zoom<SVGGraphicsElement, unknown>();

  const getWrap = (parent: Node) => keepChild(parent, 'g', 'fv-chart-wrap fv-chart-tree');
  const getTree = (parent: Node) =>
    keepChild(keepChild(getWrap(parent), 'g', 'fv-tree-wrap'), 'g', 'fv-wrap fv-tree');
  const getPlace = (node: TreeNode) => ({ x: settings.x(node), y: settings.y(node) });
  const getKey = (node: TreeNode) => String(settings.getId(node));

  function getRoom() {
    const { margin } = settings;
    const { clientWidth = 0, clientHeight = 0 } = chart?.node() ?? {};
    return {
      width: Math.max(1, clientWidth - margin.left - margin.right),
      height: Math.max(1, clientHeight - margin.top - margin.bottom),
    };
  }

  function draw(element: SVGSVGElement, data: TreeData): void {
    chart = toNode(element);
    root = data;
    shownRoot = data;
    const wrap = getWrap(chart).style('--duration', `${settings.duration}ms`);
    const moved = keepChild(wrap, 'g', 'fv-tree-wrap');
    const { min, max } = settings.zoomExtents;
    zooming.scaleExtent([min, max]).on('zoom', ({ transform }) => {
      moved.attr('transform', String(transform));
      settings.zoomCallback(transform.k);
    });
    self.setZoom();
    self.update();
  }

  function update(): void {
    if (!chart) return;
    const group = getTree(chart);
    const nodes = layOutTree(shownRoot, settings.nodeSize, settings.horizontal).descendants();
    drawLinks(keepChild(group, 'g', 'fv-links'), nodes);
    drawCards(keepChild(group, 'g', 'fv-cards'), nodes);
    resize();
  }

  function drawLinks(group: Node, nodes: TreeNode[]): void {
    const link = (settings.horizontal ? linkHorizontal : linkVertical)<TreeNode, TreeNode>()
      .source((node) => node.parent ?? node)
      .target((node) => node)
      .x((node) => getPlace(node).x)
      .y((node) => getPlace(node).y);
    group
      .selectChildren<SVGPathElement, TreeNode>('path')
      .data(nodes.slice(1), getKey)
      .join('path')
      .attr('class', 'link')
      .attr('fill', 'none')
      .attr('stroke', '#bbb')
      .attr('d', link);
  }

  function drawCards(group: Node, nodes: TreeNode[]): void {
    const { nodeSize, radius, nodeClick, nodeCallback } = settings;
    const { width, height } = nodeSize;
    const cards = group
      .selectChildren<SVGGElement, TreeNode>('g')
      .data(nodes, getKey)
      .join((enter) => {
        const card = enter.append('g').attr('class', 'fv-card');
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
        return card;
      })
      .attr('transform', (node) => translation(getPlace(node).x, getPlace(node).y))
      .on('click', (_event, node) => nodeClick(node));
    setBox(
      cards.select('rect'),
      -width / 2 + radius / 2,
      -height / 2 + radius / 2,
      width - radius,
      height - radius,
    );
    cards
      .select<SVGGElement>('.fv-expcoll')
      .attr('transform', settings.horizontal ? translation(width / 2, 0) : translation(0, height / 2))
      .attr('display', ({ data }) => (data.children?.length || data._children?.length ? null : 'none'))
      .attr('aria-expanded', ({ data }) => Boolean(data.children))
      .call(onPress, (event, node) => {
        event.stopPropagation();
        toggle(node.data);
        update();
      });
    cards
      .select('circle')
      .attr('r', radius)
      .attr('fill', ({ data }) => (data._children ? '#777' : '#bbb'));
    // A plus if the node is collapsed, otherwise a minus.
    const reach = radius - 2;
    cards
      .select('.fv-expcoll path')
      .attr('d', ({ data }) => `M${-reach},0H${reach}${data._children ? `M0,${-reach}V${reach}` : ''}`);
    cards.each((node) => nodeCallback(node));
  }

  /** Draws the content of a card. Adds it to the page first, so that its texts can be measured. */
  function putContent(card: SVGGElement, node: TreeNode): void {
    const { nodeRenderer, nodeSize, radius } = settings;
    const known = contents.get(getKey(node));
    if (known) {
      card.append(known.node() ?? '');
      return;
    }
    const content: Node = toNode(card)
      .append('g')
      .attr('class', 'fv-tree-node-content')
      .attr('id', settings.getCardId(node))
      .attr('transform', translation(radius - nodeSize.width / 2, radius - nodeSize.height / 2));
    contents.set(getKey(node), content);
    nodeRenderer(content, node, nodeSize.width - 2 * radius, nodeSize.height - 3 * radius);
  }

  function resize(): void {
    if (!chart) return;
    self.resetZoom();
    const { margin, nodeSize, radius } = settings;
    const places = layOutTree(shownRoot, nodeSize, settings.horizontal).descendants().map(getPlace);
    const [xs, ys] = [places.map(({ x }) => x), places.map(({ y }) => y)];
    const [left, top] = [Math.min(...xs) - nodeSize.width / 2, Math.min(...ys) - nodeSize.height / 2];
    const box = {
      left,
      top,
      width: Math.max(...xs) + nodeSize.width / 2 + radius - left,
      height: Math.max(...ys) + nodeSize.height / 2 + radius - top,
    };
    const { x, y, scale } = fitInto(getRoom(), box);
    getTree(chart).attr('transform', `${translation(x + margin.left, y + margin.top)} scale(${scale})`);
  }

  const getZoom = () => {
    const element = chart?.node();
    return element ? zoomTransform(element) : zoomIdentity;
  };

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
      unsetZoom: () => chart?.on('.zoom', null),
      resetZoom: () => chart?.call(zooming.transform, zoomIdentity),
      zoomLevel(scale: number): number {
        chart?.call(zooming.scaleTo, scale);
        return getZoom().k;
      },
      zoomStep: (change: number) => self.zoomLevel(getZoom().k + change),
      zoomScale: () => getZoom().k,
      orientation(name: string): void {
        settings.horizontal = name === 'horizontal' || !settings.horizontal;
        update();
      },
      filter(id: string | number): void {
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
