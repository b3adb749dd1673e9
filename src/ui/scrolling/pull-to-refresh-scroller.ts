import $ from 'jquery';
import type { TarvoView } from '../tarvo-view';
import { RefreshScroller } from './refresh-scroller';

/** A view that can customize how it scrolls and reloads. */
export interface ScrolledView extends TarvoView {
  /** Class of the outermost element around the view. */
  ptrContainerClass?: string;
  onScrollerScroll?(position: number): void;
  onScrollerScrollEnd?(position: number): void;
  /** Called when the user has pulled the view down, before it reloads. */
  onBeforePtr?(): void;
}

export interface PullToRefreshOptions {
  view: ScrolledView;
  /** Reloads the view, instead of the default way. */
  handler?: (view: ScrolledView) => unknown;
  /** Called when the user scrolls to the start or the end, where more may have to be loaded. */
  loadTopHandler?: () => void;
  loadBottomHandler?: () => void;
}

/**
 * Makes a view scroll by itself, and reload when the user pulls it down. Call it once when the view starts. The first
 * render puts the view into the scroller.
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

/** Wraps the view in the elements that scroll it, without moving it in the page. */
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
