import { askWhetherToLeave, type LeaveQuestion } from '../../app/screens/leave-check';
import type { RenderOptions, ScreenLayout } from '../../app/screens/screen-layout';
import type { PlacedDefinition } from '../../app/screens/screen-options';
import { Layout } from '../../framework/components/layout';
import type { Attributes } from '../../framework/records/model';
import type { TarvoView } from '../tarvo-view';

/** The layout of one pane of the page: holds the screen's view and, in front of it, the header. */
export class TarvoLayout extends Layout implements ScreenLayout {
  declare options: ScreenLayout['options'];
  declare _components: TarvoView[];
  declare _header?: ScreenLayout['_header'];
  cached = false;
  prevLayout?: ScreenLayout;
  needLoadParams?: ScreenLayout['needLoadParams'];
  _inFullScreen = false;
  _applyMaskToList = false;

  renderFromCache(_options: RenderOptions): void {}

  onAfterShow(): void {}

  onDetachFromDom(): void {}

  onAppPause(): void {}

  onAppResume(): void {}

  /** Asks the views whether the screen can be left; one refusal is enough. */
  onBeforeLeave(question: LeaveQuestion): void {
    askWhetherToLeave(this._components, question);
  }

  /** Offers an action to the layout, its other views and the controller, until one has done it. */
  handleComponentAction(_source: TarvoView, _action: { name: string; options?: unknown }): void {}

  getDefinition(): PlacedDefinition {
    return this.options.def;
  }

  /** The cover that lies over the pane while the layout is drawn. */
  getOverlay$El(): JQuery | null {
    return null;
  }

  getDataById(_id: string): Attributes | null {
    return null;
  }
}
