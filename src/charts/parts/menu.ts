/*
 * Creates a chart menu as a function that draws the entries bound to each element of a selection.
 * Its settings, its event dispatcher and a single `MenuPanel` live in the closure: the accessors
 * work on the same settings object that the panel reads and writes. Presses leave the panel
 * through the dispatcher, and the toggle and close events lead back to the panel, so a chart can
 * trigger them as well. Sizes are only known after drawing and then arranging.
 */
import { type Dispatch, dispatch } from 'd3-dispatch';
import { type Accessors, accessors } from '../base/accessors';
import type { Direction, Margin } from '../base/chart-data';
import { createId } from '../base/ids';
import { type Drawable, toNode } from '../base/selections';
import { type ColorInput, type Coloured, defaultColor, getColor, type SeriesRule } from '../utility/colours';
import { MenuPanel } from './menu-panel';
import { language, type MenuStrings } from './strings';

export interface MenuEntry extends Coloured {
  seriesIndex?: number;
  disabled?: boolean;
  type?: 'bar' | 'line' | 'dash';
  /**
   * Entries without this field are always worth showing. If each entry has an empty array, the
   * menu is removed.
   */
  values?: unknown[];
}

export type MenuEvents = {
  legendClick: [entry: MenuEntry];
  legendMouseover: [entry: MenuEntry];
  legendMouseout: [entry: MenuEntry];
  toggleMenu: [event?: Event];
  closeMenu: [];
};

export type Align = 'left' | 'right' | 'center';

export interface MenuSettings {
  margin: Margin;
  width: number;
  height: number;
  /**
   * Part of the ids of the clip path and the shadow, so it has to be unique in the page.
   */
  id: string | number;
  key: (entry: MenuEntry) => string;
  color: SeriesRule;
  classes: SeriesRule;
  align: Align;
  /** "start" puts the text next to its symbol. Other values put it below. */
  position: 'start' | 'middle' | 'end';
  showAll: boolean;
  showMenu: boolean;
  /** Whether the menu is collapsed into a link. */
  collapsed: boolean;
  /** The maximum number of rows before the menu collapses. */
  rowsCount: number;
  spacing: number;
  gutter: number;
  radius: number;
  strings: Partial<MenuStrings>;
  equalColumns: boolean;
  enabled: boolean;
  /** Whether the user can press the entries. Otherwise they are only labels. */
  selectable: boolean;
  direction: Direction;
}

interface MenuInputs {
  margin: Partial<Margin>;
  color: ColorInput;
}

/** The legend or the controls of a chart: entries in rows, or a link that opens a list of them. */
export interface Menu
  extends Accessors<MenuSettings, Menu, MenuInputs>,
    Pick<MenuPanel, 'calcMaxWidth' | 'getLineHeight' | 'getLinkWidth' | 'arrange'> {
  (groups: Drawable<SVGGraphicsElement, MenuEntry[]>): void;
  dispatch: Dispatch<object, MenuEvents>;
}

export function menu(): Menu {
  const settings: MenuSettings = {
    margin: { top: 10, right: 10, bottom: 15, left: 10 },
    width: 0,
    height: 0,
    id: createId(),
    // The key 0 is a label of its own and becomes "0". Null, undefined and an empty string get the
    // `noLabel` text, which is looked up at each call.
    key: ({ key }) => (key || key === 0 ? String(key) : (settings.strings.noLabel ?? '')),
    color: defaultColor(),
    classes: (_entry, index) => `fv-series fv-series-${index}`,
    align: 'right',
    position: 'start',
    showAll: false,
    showMenu: false,
    collapsed: false,
    rowsCount: 3,
    spacing: 12,
    gutter: 10,
    radius: 6,
    strings: language(),
    equalColumns: true,
    enabled: false,
    selectable: true,
    direction: 'ltr',
  };
  const events = dispatch<object, MenuEvents>(
    'legendClick',
    'legendMouseover',
    'legendMouseout',
    'toggleMenu',
    'closeMenu',
  );
  const panel = new MenuPanel(settings, events);
  // d3-dispatch keeps one listener per type and name. Another listener needs a name, as in
  // "toggleMenu.chart", or it replaces this one and the link stops working.
  events.on('toggleMenu', (event) => panel.toggle(event));
  events.on('closeMenu', () => panel.close());
  // The accessors get `self` through a function, because it has no value until `Object.assign`
  // returns.
  const self: Menu = Object.assign(
    (groups: Drawable<SVGGraphicsElement, MenuEntry[]>) => {
      // The panel holds one drawing, so with several elements the size methods refer to the last
      // one.
      groups.each(function (entries) {
        panel.draw(toNode(this), entries);
      });
    },
    {
      ...accessors(settings, () => self, {
        margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
        color: getColor,
        width: Math.round,
        height: Math.round,
      }),
      dispatch: events,
      calcMaxWidth: () => panel.calcMaxWidth(),
      getLineHeight: () => panel.getLineHeight(),
      getLinkWidth: () => panel.getLinkWidth(),
      arrange: (width: number, most?: number) => panel.arrange(width, most),
    },
  );
  return self;
}
