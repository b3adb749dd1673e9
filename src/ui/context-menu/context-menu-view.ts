import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { StaticView } from '../static-view';

declare module '../component-registry' {
  interface ViewTypes {
    'context-menu': typeof ContextMenuView;
  }
}

/** The actions of one list item, which a swipe brings to light. One menu serves a whole list. */
export class ContextMenuView extends StaticView {
  override _stringType = 'context-menu';
  override tagName = 'span';

  /** Lets the items of the list be dragged open. Called each time the list is shown. */
  addTouchEvents(): void {}

  /** Opens the menu of an item; true when it is open. */
  override show(_item?: HTMLElement, _record?: TarvoBean): boolean {
    return false;
  }

  override hide(): boolean {
    return true;
  }

  onClose(): void {
    this.hide();
  }

  isOpened(): boolean {
    return false;
  }
}
