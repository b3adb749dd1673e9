import type { RecordAction } from '../record-actions/record-action';

/** Sizes in pixels. */
export interface MenuRoom {
  itemWidth: number;
  actionWidth: number;
}

/** The actions that a menu shows directly, and the ones behind "More". */
export interface FittedActions {
  shown: RecordAction[];
  hidden: RecordAction[];
}

/** Divides the width of an item among the actions. If there are too many, "More" takes the last place. */
export function fitActions(actions: RecordAction[], { itemWidth, actionWidth }: MenuRoom): FittedActions {
  const places = Math.floor(itemWidth / actionWidth);
  const count = places < 1 ? 0 : actions.length <= places ? actions.length : places - 1;
  return { shown: actions.slice(0, count), hidden: places < 1 ? [] : actions.slice(count) };
}
