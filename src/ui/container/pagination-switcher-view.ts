import { StaticView } from '../static-view';
import type { Switcher, SwitcherOptions, SwitchOptions } from './switcher';

export interface PaginationSwitcherOptions extends SwitcherOptions {
  /** Holds the pages. */
  $parentEl?: JQuery;
  /** Finds the element with the pages in it. */
  containerSelector?: string;
  settings?: object;
}

/** Turns the pages of a carousel: by a swipe, with arrows, or with a bullet for each page. */
export class PaginationSwitcherView extends StaticView implements Switcher {
  declare options: PaginationSwitcherOptions;
  override template = 'pagination-switcher';
  override className = 'pagination__bar';
  parentCss = 'pagination__switcher';

  syncActive(_options: SwitchOptions): void {}

  updateSubtext(): void {}

  /** Takes note of a new size. */
  update(): void {}
}
