import type { LoadOptions } from '../../framework/components/load-context';
import { KeyedStack } from './keyed-stack';
import type { ScreenLayout } from './screen-layout';
import type { PaneHolder, ScreenOptions } from './screen-options';

/** Which kept layouts of one kind show what has changed. */
export interface InvalidationRule {
  modules?: string[];
  modelIds?: string[];
  items?: { module: string; modelId?: string }[];
  /** Drops them, so that they are built anew. */
  isObsolete?: boolean;
  /** How they load again. */
  loadParams?: LoadOptions;
}

/** Kinds of screen to what has changed in them. */
export interface Invalidation {
  list?: InvalidationRule | InvalidationRule['items'];
  detail?: InvalidationRule | InvalidationRule['items'];
  dashboard?: InvalidationRule | InvalidationRule['items'];
  loadParams?: LoadOptions;
}

export interface DisposeDynamicOptions {
  disposeAll?: boolean;
  /** Leaves what was covered hidden, because another screen follows. */
  skipAttachPrevious?: boolean;
  layoutsToDispose?: number;
}

type Holder = PaneHolder<ScreenLayout>;

/** Shows the layouts of a screen in the panes of the page, and keeps those shown last for their next time. */
export class LayoutManager {
  readonly layoutCacheSize = 10;
  layoutCache = new KeyedStack<ScreenLayout>();
  declare rootLayout: Holder;
  declare recordLayout: Holder;

  init(_panes: { rootHolder: HTMLElement; recordHolder: HTMLElement }): this {
    return this;
  }

  /** Shows a screen and gives its layouts, the root pane's first. */
  _loadScreen(_screen: ScreenOptions): ScreenLayout[] {
    return [];
  }

  /** The layouts on show. */
  getLayouts(): ScreenLayout[] {
    return [];
  }

  getRootLayout(): ScreenLayout | null {
    return null;
  }

  /** On a phone this is the one layout on show. */
  getRecordLayout(): ScreenLayout | null {
    return null;
  }

  isDynamicLayoutLoaded(): boolean {
    return false;
  }

  isDynamicFullScreenLayoutLoaded(): boolean {
    return false;
  }

  /** Has kept layouts load again, or drops them, because what they show has changed. */
  invalidateLayouts(_invalidation: Invalidation): void {}

  /** Closes dynamic layouts and shows what they covered. */
  disposeDynamicLayout(_options: DisposeDynamicOptions = {}): void {}

  /** Frees the layouts that are not on show. */
  _clean(_options: { disposeAll?: boolean } = {}): void {}

  onAppPause(): void {}

  onAppResume(): void {}
}
