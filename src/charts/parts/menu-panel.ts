/*
 * Draws a chart menu as SVG, either spread over rows or folded into a list behind a link. `draw`
 * comes first: it joins the entries to groups and stores the selections that the other methods
 * work on. `calcMaxWidth` then measures the texts, and `arrange` shortens them, gets a layout and
 * continues with `spread` or `fold`. The settings object is shared with the creator of the panel,
 * and results such as `width`, `height` and `collapsed` are written back into it.
 */
import type { Dispatch } from 'd3-dispatch';
import type { BaseType, Selection } from 'd3-selection';
import { keepChild, type Node, onPress, setBox } from '../base/selections';
import { translation } from '../utility/geometry';
import { dropShadow } from '../utility/svg-definitions';
import { getTextBBox, stringEllipsify, stringSetLengths } from '../utility/text';
import type { MenuEntry, MenuEvents, MenuSettings } from './menu';
import { layOutColumns, layOutLines, type MenuLayout } from './menu-layout';
import { alongLargerAxis, onPan, type PanStep } from './pan';

interface NumberedEntry extends MenuEntry {
  seriesIndex: number;
}

interface Drawing {
  entries: NumberedEntry[];
  /** Lines have a short line as their symbol, others have a circle. */
  isLine: boolean;
  clip: Node;
  /** The shadow filter of the open list. */
  shadow: string;
  background: Node;
  link: Node;
  mask: Node;
  list: Node;
  items: Selection<SVGGElement, NumberedEntry, BaseType, unknown>;
}

/** The width of a symbol, and the gap between it and its text. */
const SYMBOL = 12;
const SYMBOL_GAP = 5;
const TEXT_START = SYMBOL / 2 + SYMBOL_GAP;
/** The minimum width of the longest text on a narrow chart. */
const SHORTEST = 30;
/** The padding of the list that a link opens. */
const PADDING = 7;

const MIRRORED = { left: 'right', right: 'left', center: 'center' } as const;

/** The drawing of a menu, and whether it is open. */
export class MenuPanel {
  private readonly settings: MenuSettings;
  private readonly events: Dispatch<object, MenuEvents>;
  private drawing?: Drawing;
  private isOpen = false;
  /**
   * The offset of the open list: 0 at the top, negative further down. It outlives a new
   * arrangement.
   */
  private scrolled = 0;
  /**
   * Text widths in the order of the entries, without symbol or gap. `calcMaxWidth` measures them,
   * and `cutTexts` limits them.
   */
  private textWidths: number[] = [];

  constructor(settings: MenuSettings, events: Dispatch<object, MenuEvents>) {
    this.settings = settings;
    this.events = events;
  }

  draw(group: Node, given: MenuEntry[]): void {
    const { settings, events } = this;
    // Cleared first, so that after an empty draw the measuring methods return 0 and `arrange`
    // stores a size of 0, instead of using removed elements.
    this.drawing = undefined;
    // An entry without `values` counts as content. The menu is removed only if there are no
    // entries or each of them has an empty array.
    if (!given.some(({ values }) => !values || values.length > 0)) {
      group.selectChildren().remove();
      return;
    }
    settings.enabled = true;
    if (settings.direction === 'rtl') settings.align = MIRRORED[settings.align];
    const entries = numberEntries(given);
    const isLine = (entries[0]?.type ?? 'bar') !== 'bar';
    const wrap = keepChild(group, 'g', 'fv-wrap fv-menu');
    const definitions = keepChild(wrap, 'defs', 'fv-defs');
    // The clip path is created once, while the definitions are still empty. `dropShadow` gets the
    // same element later, so it can't disturb this check.
    if (definitions.selectChild().empty()) {
      definitions.append('clipPath').attr('id', `fv-edge-clip-${settings.id}`).append('rect');
    }
    const clip = definitions.select<SVGGraphicsElement>('clipPath rect');
    const shadow = dropShadow(`menu_back_${settings.id}`, definitions, { blur: 2 });
    const background = keepChild(wrap, 'rect', 'fv-menu-background')
      .attr('x', 0.5)
      .attr('y', 0.5)
      .on('click', (event: Event) => event.stopPropagation());
    // "start" and "end" follow the text direction. A link at the left edge needs "start" in
    // left-to-right text but "end" in right-to-left text, and the reverse applies at the right
    // edge.
    const link = keepChild(wrap, 'text', 'fv-menu-link')
      .attr('dy', '.36em')
      .attr('text-anchor', this.isLinkLeft() === this.getSense() > 0 ? 'start' : 'end')
      .attr('role', 'button')
      .attr('tabindex', 0)
      .call(onPress, (event) => {
        event.preventDefault();
        events.call('toggleMenu', link, event);
      });
    const mask = keepChild(wrap, 'g', 'fv-menu-mask');
    const list = keepChild(mask, 'g', 'fv-group');
    this.drawing = {
      entries,
      isLine,
      clip,
      shadow,
      background,
      link,
      mask,
      list,
      items: this.drawItems(list, entries, isLine),
    };
    this.showOpen();
  }

  /** Returns the width of all entries side by side. */
  calcMaxWidth(): number {
    // Short texts count as 20 wide, or 50 in a line menu. Bars with texts of 40 and 60 beside the
    // symbols and a gutter of 10 have cells of 67 and 87. The last gap is dropped: 67 + 87 - 10 =
    // 144, without margins.
    const { drawing, settings } = this;
    if (!drawing) return 0;
    const least = drawing.isLine ? 50 : 20;
    const texts = drawing.entries.map((entry) => settings.key(entry));
    this.textWidths = stringSetLengths(texts, drawing.mask).map((width) =>
      Math.max(least, Math.floor(width)),
    );
    settings.width = this.getCells().reduce((total, cell) => total + cell, 0) - settings.gutter;
    return settings.width;
  }

  getLineHeight(): number {
    const text = this.drawing?.items.select<SVGGraphicsElement>('text').node();
    return text ? Math.floor(text.getBoundingClientRect().height) : 0;
  }

  /** Returns the width of the link that opens a collapsed menu. */
  getLinkWidth(): number {
    return this.drawing ? getTextBBox(this.drawing.link).width : 0;
  }

  /** Arranges the entries within a width, and stores the size of the menu. A single long entry may use `most`. */
  arrange(width: number, most = width): void {
    const { drawing, settings } = this;
    if (!drawing) {
      Object.assign(settings, { width: 0, height: 0, collapsed: false });
      return;
    }
    // Measures only if the number of widths doesn't match the entries. `cutTexts` lowers the
    // stored widths, so call `calcMaxWidth` before arranging again. Otherwise a text that was cut
    // counts as one that fits.
    if (this.textWidths.length !== drawing.entries.length) this.calcMaxWidth();
    const { margin, gutter, showMenu, showAll, rowsCount, equalColumns } = settings;
    this.cutTexts(drawing, most - margin.left - margin.right - SYMBOL - SYMBOL_GAP);
    const layOut = equalColumns ? layOutColumns : layOutLines;
    const layout = layOut(this.getCells(), gutter, width - margin.left - margin.right);
    // With a `rowsCount` of 3, three rows stay spread and a fourth one folds the menu, unless
    // `showAll` is set. `showMenu` folds it in any case.
    settings.collapsed = showMenu || (!showAll && layout.rows > rowsCount);
    if (settings.collapsed) {
      this.fold(drawing);
    } else {
      // Folding keeps this state instead, so an open list stays open when the menu is arranged
      // again.
      this.isOpen = false;
      this.spread(drawing, layout, width);
    }
    this.showOpen();
  }

  toggle(event?: Event): void {
    event?.stopPropagation();
    this.isOpen = !this.isOpen;
    this.showOpen();
  }

  close(): void {
    if (this.isOpen) this.toggle();
  }

  /** Shortens texts that are wider than the menu can be. */
  private cutTexts({ items, mask }: Drawing, room: number): void {
    const widths = this.textWidths;
    items.select('text').text((entry, index) => {
      const key = this.settings.key(entry);
      return (widths[index] ?? 0) > room ? stringEllipsify(key, mask, room) : key;
    });
    // The limit doesn't fall below 30: a width of 120 becomes 80 in a room of 80, and 30 in a room
    // of 10.
    this.textWidths = widths.map((width) => Math.min(width, Math.max(room, SHORTEST)));
  }

  /**
   * Joins by `seriesIndex`, so an entry keeps its group when the order changes. Symbols are only
   * appended to new groups, while the attributes after the join are set on old and new ones.
   */
  private drawItems(list: Node, entries: NumberedEntry[], isLine: boolean): Drawing['items'] {
    const { settings, events } = this;
    const items = list
      .selectChildren<SVGGElement, NumberedEntry>('g')
      .data(entries, ({ seriesIndex }) => seriesIndex)
      .join((enter) => {
        const item = enter.append('g');
        item.append('rect').attr('fill', '#FFE').attr('stroke-width', 0).attr('opacity', 0.1);
        item.append('circle').attr('stroke-width', '2px');
        if (isLine) item.append('circle').attr('stroke-width', '2px');
        if (isLine) item.append('line').attr('stroke-width', '4px');
        item.append('text');
        return item;
      })
      .attr('class', (entry) => settings.classes(entry, entry.seriesIndex))
      .classed('disabled', ({ disabled }) => Boolean(disabled))
      .attr('fill', (entry) => settings.color(entry, entry.seriesIndex))
      .attr('stroke', (entry) => settings.color(entry, entry.seriesIndex))
      .on('mouseover', (_event, entry) => events.call('legendMouseover', this, entry))
      .on('mouseout', (_event, entry) => events.call('legendMouseout', this, entry));
    if (settings.selectable) {
      items
        .attr('role', 'button')
        .attr('tabindex', 0)
        .attr('aria-pressed', ({ disabled }) => !disabled)
        .call(onPress, (event, entry) => {
          event.preventDefault();
          event.stopPropagation();
          events.call('legendClick', this, entry);
        });
    }
    items
      .select('text')
      .attr('dy', settings.position === 'start' ? '.36em' : '.71em')
      .text((entry) => settings.key(entry));
    return items;
  }

  /** Shows all entries in rows. */
  private spread(
    { isLine, clip, background, link, mask, list, items }: Drawing,
    layout: MenuLayout,
    width: number,
  ): void {
    // The elements are reused, so this method also undoes what `fold` leaves on them: the filter,
    // the clip path, the offset of the list and the pan listeners.
    const { settings } = this;
    const { margin, align, spacing, gutter, radius } = settings;
    const isBeside = this.isBeside();
    const sense = this.getSense();
    const rowGap = isBeside ? spacing : spacing * 0.6;
    const rowHeight = SYMBOL + (isBeside ? 0 : this.getLineHeight()) + rowGap;
    settings.width = Math.round(margin.left + layout.width + margin.right);
    // The last row has no gap below it. Two rows beside their symbols, with a spacing of 12 and
    // margins of 10 and 15, take 10 + 2 * 24 - 12 + 15 = 61.
    settings.height = Math.round(margin.top + layout.rows * rowHeight - rowGap + margin.bottom);
    const x = align === 'center' ? (width - settings.width) / 2 : 0;
    setBox(background, x, 0, settings.width, settings.height).attr('rx', 0).attr('filter', null);
    setBox(clip, 0.5, 0.5, 0, 0);
    const symbolStart = isBeside ? (SYMBOL / 2) * sense : 0;
    mask
      .attr('clip-path', null)
      .attr('transform', translation(x + margin.left + symbolStart, margin.top + PADDING));
    link.attr('x', null).attr('y', null);
    list.attr('transform', null);
    onPan(background, 'y', null);
    onPan(list, 'y', null);

    const getPlace = (index: number) => layout.places[index] ?? { start: 0, span: 0, row: 0 };
    items.attr('transform', (_entry, index) => {
      const { start, span, row } = getPlace(index);
      const across = isBeside ? start : start + span / 2;
      // Right to left mirrors the row: in a layout of 200, an entry that starts at 0 is moved to
      // 200 and extends to the left.
      return translation(sense > 0 ? across : layout.width - across, row * rowHeight);
    });
    items
      .select('rect')
      .attr('x', (_entry, index) => {
        // The rectangle covers the entry and its gap. A cell of 67 reaches from -11 to 56, or from
        // -56 to 11 if mirrored.
        const cell = getPlace(index).span + gutter;
        if (!isBeside) return -cell / 2;
        return sense > 0 ? -TEXT_START : TEXT_START - cell;
      })
      .attr('y', -rowHeight / 2)
      .attr('width', (_entry, index) => getPlace(index).span + gutter)
      .attr('height', rowHeight);
    const getLine = ({ type }: MenuEntry) => (type === 'dash' ? 48 : 24);
    this.drawSymbols(items, { radius, lineRadius: radius, getLine, dashes: '8, 8', offset: -4 });
    // The index counts within one entry, so its two circles go to 18 and -18, beyond the ends of
    // the line.
    items.selectChildren('circle').attr('cx', (_entry, index) => (isBeside || !isLine ? 0 : 18 - 36 * index));
    items
      .select('text')
      .attr('text-anchor', settings.position)
      .attr('x', isBeside ? TEXT_START * sense : 0)
      .attr('y', isBeside ? 0 : (SYMBOL + rowGap) / 2);
  }

  /** Moves the entries into a list that opens with a link. The list scrolls if it is longer than the space below. */
  private fold({ clip, shadow, background, link, mask, list, items }: Drawing): void {
    const { settings } = this;
    const { margin, spacing } = settings;
    const sense = this.getSense();
    const widest = Math.max(...this.textWidths);
    // The height comes in as the space for link and list together, and is then replaced by the
    // height of the link's line. Set it again before each arrangement, or no space is left for the
    // list.
    const room = settings.height;
    const rowHeight = SYMBOL + spacing;
    settings.width = Math.round(PADDING + widest + SYMBOL + SYMBOL_GAP + PADDING);
    settings.height = Math.round(2 * margin.top + SYMBOL);
    const { width, height } = settings;
    const fullLength = PADDING + rowHeight * items.size() - spacing + PADDING;
    // Ten entries with a spacing of 12 need 7 + 24 * 10 - 12 + 7 = 242. In a room of 200 with a
    // link line of 32, 168 of that are visible. Without room the length is 0, not negative.
    const length = Math.max(0, Math.min(room - height, fullLength));
    const inset = PADDING + SYMBOL / 2;
    const shift = sense > 0 ? 0 : widest + SYMBOL / 2;
    // The clip path uses the coordinates of the mask, which is moved by `inset`. Subtracting
    // `inset` puts the window exactly over the background. The list moves inside the mask, so the
    // window stays in place while scrolling.
    setBox(clip, 0.5 - inset, 0.5 - inset, width, length);
    setBox(background, 0.5, height + 0.5, width, length)
      .attr('rx', 2)
      .attr('filter', shadow);
    link.attr('x', this.isLinkLeft() ? 0.5 : 0.5 + width).attr('y', margin.top + SYMBOL / 2);
    mask
      .attr('clip-path', `url(#fv-edge-clip-${settings.id})`)
      .attr('transform', translation(inset, height + inset));

    items.attr('transform', (_entry, index) => translation(0, index * rowHeight));
    setBox(items.select('rect'), -inset - shift, -rowHeight / 2, width, rowHeight);
    this.drawSymbols(items, { radius: 6, lineRadius: 4, getLine: () => 16, dashes: '6, 4, 6', offset: 0 });
    items.selectChildren('circle').attr('cx', 0);
    items
      .select('text')
      .attr('text-anchor', 'start')
      .attr('x', TEXT_START * sense)
      .attr('y', 0)
      .attr('dy', '.36em');

    const scroll = (way: number) => {
      // Stays between `length - fullLength` and 0, for example between 168 - 242 = -74 and 0. If
      // the whole list fits, both limits are 0.
      this.scrolled = Math.min(0, Math.max(length - fullLength, this.scrolled + way));
      list.attr('transform', translation(shift, this.scrolled));
    };
    const pan = (step: PanStep) => {
      step.event.preventDefault();
      scroll(alongLargerAxis(step));
    };
    // Fits the kept offset to the new length and applies it to the list.
    scroll(0);
    onPan(background, 'y', pan);
    onPan(list, 'y', pan);
  }

  private drawSymbols(
    items: Drawing['items'],
    symbol: {
      radius: number;
      lineRadius: number;
      getLine: (entry: MenuEntry) => number;
      dashes: string;
      offset: number;
    },
  ): void {
    const getRadius = ({ type = 'bar' }: MenuEntry) =>
      type === 'dash' ? 0 : type === 'line' ? symbol.lineRadius : symbol.radius;
    const isDash = ({ type }: MenuEntry) => type === 'dash';
    // Copy the entry's datum to its circle. `select` does this, but `selectChildren` doesn't.
    items.each(function (entry) {
      for (const circle of this.querySelectorAll('circle'))
        circle.setAttribute('r', String(getRadius(entry)));
    });
    items
      .select('line')
      .attr('x1', (entry) => -symbol.getLine(entry) / 2)
      .attr('x2', (entry) => symbol.getLine(entry) / 2)
      .attr('stroke-dasharray', (entry) => (isDash(entry) ? symbol.dashes : null))
      .attr('stroke-dashoffset', (entry) => (isDash(entry) ? symbol.offset : null));
  }

  private showOpen(): void {
    if (!this.drawing) return;
    const { link, background, mask } = this.drawing;
    const { collapsed, strings } = this.settings;
    setShown(mask, !collapsed || this.isOpen ? 1 : 0);
    setShown(background, collapsed && this.isOpen ? 1 : 0);
    setShown(link, collapsed ? 1 : 0);
    link.text((this.isOpen ? strings.close : strings.open) ?? '').attr('aria-expanded', this.isOpen);
  }

  /** Returns the width of each entry in a row, including the gap after it. */
  private getCells(): number[] {
    const gap = this.settings.gutter + (this.isBeside() ? SYMBOL + SYMBOL_GAP : 0);
    return this.textWidths.map((width) => width + gap);
  }

  private isBeside(): boolean {
    return this.settings.position === 'start';
  }

  /** The link of a centered menu is at the end of the line, on the opposite side of the title. */
  private isLinkLeft(): boolean {
    const { align } = this.settings;
    return align === 'left' || (align === 'center' && this.getSense() < 0);
  }

  /** The text direction: 1 for left to right, -1 for right to left. */
  private getSense(): 1 | -1 {
    return this.settings.direction === 'rtl' ? -1 : 1;
  }
}

/** Numbers the entries that have no number yet, after the others. */
function numberEntries(entries: MenuEntry[]): NumberedEntry[] {
  // Numbers that are already given are expected to run from 0 without gaps: next to one entry with
  // 0, two others get 1 and 2. They are written into the caller's objects, so the next draw finds
  // them again.
  let next = entries.filter(({ seriesIndex }) => seriesIndex !== undefined).length;
  return entries.map((entry) => Object.assign(entry, { seriesIndex: entry.seriesIndex ?? next++ }));
}

/** Hides elements from the keyboard as well, but keeps them measurable. */
function setShown(element: Node, opacity: number): void {
  element.style('opacity', opacity).style('visibility', opacity ? 'visible' : 'hidden');
}
