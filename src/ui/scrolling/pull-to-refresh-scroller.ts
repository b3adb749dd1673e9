import $ from 'jquery';
import type { TarvoView } from '../tarvo-view';
import { RefreshScroller } from './refresh-scroller';

/** A view with a word of its own on how it is scrolled and loaded anew. */
export interface ScrolledView extends TarvoView {
  /** Class of the outermost element around the view. */
  ptrContainerClass?: string;
  onScrollerScroll?(position: number): void;
  onScrollerScrollEnd?(position: number): void;
  /** The user has pulled the view down, and it is about to load. */
  onBeforePtr?(): void;
}

export interface PullToRefreshOptions {
  view: ScrolledView;
  /** Loads the view anew, in place of its own way. */
  handler?: (view: ScrolledView) => unknown;
  /** The user has scrolled to the beginning or the end: there may be more to load. */
  loadTopHandler?: () => void;
  loadBottomHandler?: () => void;
}

/**
 * Makes a view scroll by itself, and load anew when the user pulls it down. Called once, when the view starts;
 * its first render puts it into the scroller.
 */
export function pullToRefreshScroller({
  view,
  handler = reload,
  loadTopHandler,
  loadBottomHandler,
}: PullToRefreshOptions): void {
  view.on('view:after:render', () => {
    if (view.scroll) return;
    const { parent, holder } = wrap(view);
    view.scroll = new RefreshScroller(holder, parent, {
      onScroll: (position) => view.onScrollerScroll?.(position),
      onScrollEnd: (position) => view.onScrollerScrollEnd?.(position),
      onReachTop: loadTopHandler,
      onReachBottom: loadBottomHandler,
      refresh: async () => handler(view),
    });
  });
  view.on('view:dispose', () => {
    view.scroll?.destroy();
    view.scroll = undefined;
    view.getViewContainer().remove();
  });
}

/** Puts the view into the elements that scroll it, in the place where it is. */
function wrap(view: ScrolledView): { parent: HTMLElement; holder: HTMLElement } {
  const container = createBox(view.ptrContainerClass ?? 'ptr-container');
  const parent = createBox('easy-scroller-parent');
  const holder = createBox('easy-scroller-holder scroll');
  view.el.replaceWith(container);
  container.append(parent);
  parent.append(holder);
  holder.append(view.el);
  view.$easyScrollerContainer = $(container);
  return { parent, holder };
}

function createBox(className: string): HTMLElement {
  return Object.assign(document.createElement('div'), { className });
}

async function reload(view: ScrolledView): Promise<void> {
  view.onBeforePtr?.();
  if (view.onPullDownToRefresh) await view.onPullDownToRefresh();
  else await view.loadData({ forceFetch: true, byPtr: true });
}
