import { StaticView } from '../static-view';
import type { Switcher, SwitcherOptions, SwitchOptions } from './switcher';

/** A control that opens the list of views. */
export class DropdownSwitcherView extends StaticView implements Switcher {
  declare options: SwitcherOptions;
  override template = 'dropdown-switcher';
  override className = 'dropdown-switcher';
  parentCss = 'dropdown__switcher';

  syncActive(_options: SwitchOptions): void {}

  updateSubtext(_index: number, _text: string | number): void {}
}
