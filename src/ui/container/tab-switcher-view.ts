import { isString } from 'lodash-es';
import { isDirectionLTR } from '../../app/utils/page';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import type { Switcher, SwitcherEntry, SwitcherOptions, SwitchOptions } from './switcher';

interface Tab extends SwitcherEntry {
  active?: boolean;
}

export interface TabSwitcherOptions extends SwitcherOptions {
  /** Class of the texts below the titles. */
  subtextCss?: unknown;
}

/** A row of tabs. Scrolls when it is too long. */
export class TabSwitcherView extends StaticView implements Switcher {
  declare options: TabSwitcherOptions;
  override template = 'tab-switcher';
  override className = 'tabs__scroll-bar';
  parentCss = 'tabs__switcher';
  panelRole = 'tabpanel';
  subtextCss = 'subtitle';
  activeTabCss = 'tab--active';
  tabs: Tab[] = [];

  override initialize(options: TabSwitcherOptions): void {
    super.initialize(options);
    const { views = [], activeIndex, subtextCss } = options;
    if (isString(subtextCss)) this.subtextCss = subtextCss;
    this.tabs = views.map((entry) => ({ ...entry, active: entry.index === activeIndex }));
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .tab': ({ currentTarget }: JQuery.ClickEvent) => this.#choose(getTabIndex(currentTarget)),
      'keydown .tab': this.#onKeyDown,
      'click .tab__action-icon': this.#onActionClick,
      ...own,
    });
  }

  #choose(index: number): void {
    this.trigger('view:switch', { index });
    this.#scrollToActiveTab('smooth');
  }

  /** As in other tab lists, the arrow keys move between tabs, and the Tab key moves on into the view. */
  #onKeyDown(event: JQuery.KeyDownEvent): void {
    const place = this.tabs.findIndex(({ index }) => index === getTabIndex(event.currentTarget));
    const places: Record<string, number> = {
      [isDirectionLTR() ? 'ArrowRight' : 'ArrowLeft']: (place + 1) % this.tabs.length,
      [isDirectionLTR() ? 'ArrowLeft' : 'ArrowRight']: place - 1,
      Home: 0,
      End: -1,
    };
    const next = places[event.key];
    const tab = next === undefined ? undefined : this.tabs.at(next);
    if (!tab) return;
    event.preventDefault();
    this.#choose(tab.index);
    this.#findTab(tab.index).trigger('focus');
  }

  #findTab(index: number): JQuery {
    return this.$(`.tab[data-tab-index="${index}"]`);
  }

  syncActive({ index }: SwitchOptions): void {
    for (const tab of this.tabs.filter(({ active, index: own }) => active !== (own === index))) {
      tab.active = !tab.active;
      this.#findTab(tab.index)
        .toggleClass(this.activeTabCss, tab.active)
        .attr({ 'aria-selected': String(tab.active), tabindex: tab.active ? 0 : -1 });
    }
  }

  override onAfterShow(): void {
    super.onAfterShow();
    // The row starts at its first tab. Don't check whether that is visible: it would force a layout.
    if (!this.tabs[0]?.active) this.#scrollToActiveTab('instant');
  }

  #scrollToActiveTab(behavior: ScrollBehavior): void {
    const tab = this.$(`.${this.activeTabCss}`).get(0);
    tab?.scrollIntoView({ behavior, block: 'nearest', inline: 'nearest' });
  }

  updateSubtext(index: number, text: string | number): void {
    const $subtext = this.#findTab(index).find(`.${this.subtextCss}`);
    $subtext
      .toggleClass('hide', text === '')
      .addClass('count')
      .text(text);
  }

  /** Shows the actions of a tab instead of the other tabs, or all tabs again. */
  setTabActionsVisible(isVisible: boolean, index: number): void {
    if (!this.tabs.find((tab) => tab.index === index)?.tabActions?.length) return;
    this.$(`.tab__actions[data-tab-index="${index}"]`).toggleClass('hide', !isVisible);
    this.$('.tab').removeClass('hide');
    if (isVisible) this.$('.tab').not(this.#findTab(index)).addClass('hide');
  }

  #onActionClick({ currentTarget }: JQuery.ClickEvent): void {
    const { tabIndex, actionIndex } = currentTarget.dataset;
    const tab = this.tabs.find(({ index }) => index === Number(tabIndex));
    tab?.tabActions?.[actionIndex]?.handler();
  }
}

function getTabIndex(tab: HTMLElement): number {
  return Number(tab.dataset.tabIndex);
}
