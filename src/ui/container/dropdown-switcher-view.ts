/*
 * Lets the user pick a view from a select and reports the choice as `view:switch`, with the
 * option's value turned into a number. The container answers through `syncActive`, which sets the
 * value in code. That fires no change event, so the two can't trigger each other endlessly.
 */
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import type { Switcher, SwitcherEntry, SwitcherOptions, SwitchOptions } from './switcher';

/** A button that opens the list of views. */
export class DropdownSwitcherView extends StaticView implements Switcher {
  declare options: SwitcherOptions;
  override template = 'dropdown-switcher';
  override className = 'dropdown-switcher';
  parentCss = 'dropdown__switcher';

  get entries(): (SwitcherEntry & { selected: boolean })[] {
    const { views = [], activeIndex } = this.options;
    return views.map((entry) => ({ ...entry, selected: entry.index === activeIndex }));
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change select': ({ target }: JQuery.ChangeEvent) =>
        this.trigger('view:switch', { index: Number(target.value) }),
      ...own,
    });
  }

  syncActive({ index }: SwitchOptions): void {
    this.options.activeIndex = index;
    this.$('select').val(String(index));
  }

  /** Shows the text after the title. */
  updateSubtext(index: number, text: string | number): void {
    const $entry = this.$(`option[value="${index}"]`);
    // Builds on `data-title`, not on the current text, so a repeated call replaces the old suffix.
    // "Calls" with 3 becomes "Calls (3)", 0 still shows as "(0)", and an empty string leaves the
    // bare title.
    $entry.text($entry.attr('data-title') + (text === '' ? '' : ` (${text})`));
  }
}
