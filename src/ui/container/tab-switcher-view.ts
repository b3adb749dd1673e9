import { StaticView } from '../static-view';
import type { Switcher, SwitcherEntry, SwitcherOptions, SwitchOptions } from './switcher';

/** A row of tabs. */
export class TabSwitcherView extends StaticView implements Switcher {
  declare options: SwitcherOptions & { subtextCss?: unknown };
  override template = 'tab-switcher';
  override className = 'tabs__scroll-bar';
  parentCss = 'tabs__switcher';
  panelRole = 'tabpanel';
  subtextCss = 'subtitle';
  activeTabCss = 'tab--active';
  tabs: (SwitcherEntry & { active?: boolean })[] = [];

  syncActive(_options: SwitchOptions): void {}

  updateSubtext(_index: number, _text: string | number): void {}

  /** Shows the actions of a tab in place of the other tabs, or the tabs again. */
  setTabActionsVisible(_visible: boolean, _index: number): void {}
}
