import type { LoadOptions } from '../../framework/components/load-context';
import type { TarvoView } from '../tarvo-view';
import { ContainerView } from './container-view';
import { DropdownSwitcherView } from './dropdown-switcher-view';
import { PaginationSwitcherView } from './pagination-switcher-view';
import type { Switcher, SwitcherDescriptor, SwitchOptions } from './switcher';
import { TabSwitcherView } from './tab-switcher-view';
import type { ContainerViewOptions } from './view-definition';

declare module '../component-registry' {
  interface ViewTypes {
    'switch-container': typeof SwitchContainerView;
  }
}

/** How a container of this kind behaves; each goes before the class's own member. */
export interface SwitchSettings {
  activeIndex?: number;
  viewSwitcher?: SwitcherDescriptor | Switcher;
  omitSwitcherForOneView?: boolean;
  lazyRender?: boolean;
  lazyLoad?: boolean;
  loadViewOnSwitch?: boolean;
  activeTabStorageKey?: string;
}

export interface SwitchContainerOptions extends ContainerViewOptions, SwitchSettings {
  isRecordDashboard?: boolean;
}

/** Shows one of its views at a time, and lets the user choose which. */
export class SwitchContainerView extends ContainerView implements SwitchSettings {
  static readonly SwitcherTypes = {
    TABS: TabSwitcherView,
    DROPDOWN: DropdownSwitcherView,
    PAGINATION: PaginationSwitcherView,
  };

  declare options: SwitchContainerOptions;
  override template = 'switch-container';
  /** The view to show first, then the one on show. */
  activeIndex?: number = 0;
  /** Which switcher to have; once the container is drawn, the switcher itself. */
  viewSwitcher?: SwitcherDescriptor | Switcher;
  omitSwitcherForOneView = true;
  /** Views are drawn when they are first shown ... */
  lazyRender = true;
  /** ... and loaded. */
  lazyLoad = true;
  /** A view loads each time that it is shown. */
  loadViewOnSwitch = false;
  /** Remembers the view on show for the next time. */
  activeTabStorageKey = '';
  viewContainerCss = 'tabs__container';
  switcherCss = 'views__switcher';
  hiddenViewCss = 'hide-tab';
  currentView?: TarvoView;

  /** Shows another view. */
  switchView(_options: SwitchOptions): void {}

  /** The user has chosen another view. */
  onSwitchView(options: SwitchOptions): void {
    this.switchView(options);
  }

  /** Shows a text with the entry of a view, a count for example. */
  updateSwitcherSubtitle(_index: number, _text: string | number): void {}

  /** Has the views of these ids load when they are shown next. */
  resetLoadedState(_viewIds: string[]): void {}

  /** Loads the view on show again. */
  reloadCurrentView(_options?: LoadOptions): Promise<unknown> {
    return Promise.resolve();
  }

  /** Makes the switcher. A subclass sets the kind first. */
  createSwitcher(): void {}

  renderSwitcher(): void {}
}
