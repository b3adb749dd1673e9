import { compact, difference, pick } from 'lodash-es';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { KeyedStack } from './keyed-stack';
import { canKeepLayout, getLayoutCacheId } from './layout-cache-id';
import { getPanes } from './layout-definitions';
import { type Invalidation, joinReloads, judgeLayout } from './layout-invalidation';
import { prepareContext } from './prepared-context';
import { addHeader } from './screen-header';
import type { ScreenLayout } from './screen-layout';
import type { PaneHolder, PlacedDefinition, ScreenOptions } from './screen-options';

export interface DisposeDynamicOptions {
  disposeAll?: boolean;
  /** Leaves what was covered hidden, because another screen follows. */
  skipAttachPrevious?: boolean;
  layoutsToDispose?: number;
}

/** How the cover of a pane goes when a kept layout is back. Times are in milliseconds. */
const FADE = { preAnimationDelay: 0, animationLength: 200 };

/** Shows the layouts of a screen in the panes of the page, and keeps those shown last for their next time. */
export class LayoutManager {
  readonly layoutCacheSize = 10;
  /** The kept layouts; the one that was shown last is the newest. */
  readonly layoutCache = new KeyedStack<ScreenLayout>();
  /** The list side of a tablet, and all there is on a phone. */
  declare rootLayout: PaneHolder;
  /** The record side of a tablet. */
  declare recordLayout: PaneHolder;
  /** The dynamic layouts, each over those before it, with the layout whose place it has taken. */
  readonly #dynamicLayouts: { layout: ScreenLayout; covered: ScreenLayout | null }[] = [];

  init({ rootHolder, recordHolder }: { rootHolder: HTMLElement; recordHolder: HTMLElement }): this {
    this.rootLayout = { el: rootHolder, layoutRef: null };
    this.recordLayout = { el: recordHolder, layoutRef: null };
    return this;
  }

  // What is on show

  /** The layouts on show, the root pane's first; when asked, also those that dynamic ones cover. */
  getLayouts({ withCovered = false } = {}): ScreenLayout[] {
    const covered = withCovered ? this.#dynamicLayouts.map((each) => each.covered) : [];
    return compact([this.rootLayout.layoutRef, this.recordLayout.layoutRef, ...covered]);
  }

  getRootLayout(): ScreenLayout | null {
    return this.rootLayout.layoutRef;
  }

  /** On a phone this is the one layout on show. */
  getRecordLayout(): ScreenLayout | null {
    return this.#recordPane.layoutRef;
  }

  get #recordPane(): PaneHolder {
    return app.isTablet ? this.recordLayout : this.rootLayout;
  }

  isDynamicLayoutLoaded(): boolean {
    return this.#dynamicLayouts.length > 0;
  }

  /** Whether a dynamic layout covers both panes of a tablet. */
  isDynamicFullScreenLayoutLoaded(): boolean {
    const { fullScreen } = this.#dynamicLayouts.at(-1)?.layout.getDefinition() ?? {};
    return Boolean(fullScreen && this.recordLayout.layoutRef);
  }

  // Showing a screen

  /** Shows a screen and gives its layouts, the root pane's first. */
  _loadScreen(screen: ScreenOptions): ScreenLayout[] {
    addCrashReportBreadcrumb('_loadScreen', pick(screen, 'module', 'modelId', 'root', 'action', 'isDynamic'));
    const definitions = this.#placeDefinitions(screen);
    const needsRecordPane = definitions.some(({ appendTo }) => appendTo === this.recordLayout);
    if (!screen.isDynamic) {
      this.disposeDynamicLayout({ disposeAll: true, skipAttachPrevious: true });
      if (!needsRecordPane) this.#empty(this.recordLayout);
    }
    app.activeComponents.closeAll();
    this.#arrangePanes(definitions, definitions[0]?.fullScreen);
    app.tarvo.mainMenu?.$el.toggleClass('hide', !app.api.isAuthenticated());
    const layouts = definitions.map((definition) => this.#open(definition, screen));
    // On a tablet the user has opened the record, not the list beside it.
    layouts.at(-1)?.takeFocus();
    countScreenForAlerts();
    return layouts;
  }

  #placeDefinitions(screen: ScreenOptions): PlacedDefinition[] {
    const { root, record } = getPanes(screen);
    return compact([
      root && { ...root, appendTo: this.rootLayout },
      record && { ...record, appendTo: this.#recordPane },
    ]);
  }

  /** Makes room for what is about to be shown, so that it is drawn at its final width. */
  #arrangePanes(coming: PlacedDefinition[], isFullScreen = false): void {
    const isNeeded = coming.some(({ appendTo }) => appendTo === this.recordLayout);
    const hasRecord = isNeeded || this.recordLayout.layoutRef !== null;
    document.body.classList.toggle('show-content-child', hasRecord && !isFullScreen);
  }

  #open(definition: PlacedDefinition, { propagatingData }: ScreenOptions): ScreenLayout {
    const cacheId = canKeepLayout(definition) ? getLayoutCacheId(definition) : '';
    const layout = this.layoutCache.get(cacheId) ?? this.#build(definition);
    layout.setDefinition(definition);
    if (propagatingData) fillRecord(layout, propagatingData);
    if (definition.isDynamic) this.#dynamicLayouts.push({ layout, covered: definition.appendTo.layoutRef });
    if (cacheId) this.#keep(cacheId, layout);
    this.#show(layout);
    return layout;
  }

  #build(definition: PlacedDefinition): ScreenLayout {
    const { appendTo, layoutClass, ...options } = definition;
    const layout = app.view.createLayout({
      ...options,
      type: layoutClass ?? options.type,
      context: options.context ?? prepareContext(definition, this.#findParent(definition)),
      def: definition,
    });
    // Every layout class stands on the app's own, which serves all others.
    return layout as ScreenLayout;
  }

  /** The parent record as the screen shown last has it. */
  #findParent({ parentModelId }: PlacedDefinition): TarvoBean | undefined {
    if (!parentModelId) return undefined;
    const records = this.layoutCache.entries().map(([, { model }]) => model);
    return records.findLast((record) => record?.id === parentModelId);
  }

  /** Puts a layout into its pane, in place of the one that is there. */
  #show(layout: ScreenLayout): void {
    const { appendTo: pane, animateRender } = layout.getDefinition();
    if (pane.layoutRef !== layout) {
      this.#empty(pane);
      pane.layoutRef = layout;
      pane.el.append(layout.el);
      if (layout.isDrawn) layout.renderFromCache({ animation: { enabled: animateRender, ...FADE } });
      else draw(layout);
    }
    layout.onAfterShow();
  }

  #empty(pane: PaneHolder): void {
    const layout = pane.layoutRef;
    if (!layout) return;
    layout.onDetachFromDom();
    pane.layoutRef = null;
    layout.$el.detach();
    this.#disposeUnlessNeeded(layout);
  }

  // Keeping layouts, and letting them go

  #keep(cacheId: string, layout: ScreenLayout): void {
    this.layoutCache.remove(cacheId);
    this.layoutCache.push(cacheId, layout);
    const oldest = this.layoutCache.count() > this.layoutCacheSize && this.layoutCache.shift();
    if (oldest) this.#disposeUnlessNeeded(oldest);
  }

  /** Ends a layout that nothing can bring back: neither on show, nor covered by a dynamic one, nor kept. */
  #disposeUnlessNeeded(layout: ScreenLayout): void {
    if (!this.#isInUse(layout) && !this.layoutCache.has(layout)) layout.dispose();
  }

  #isInUse(layout: ScreenLayout): boolean {
    const isOnShow = this.getLayouts().includes(layout);
    return isOnShow || this.#dynamicLayouts.some((each) => each.layout === layout || each.covered === layout);
  }

  /** Closes dynamic layouts and shows what they covered. */
  disposeDynamicLayout({
    disposeAll = false,
    skipAttachPrevious = false,
    layoutsToDispose = 1,
  }: DisposeDynamicOptions = {}): void {
    const first = disposeAll ? 0 : Math.max(0, this.#dynamicLayouts.length - layoutsToDispose);
    const closing = this.#dynamicLayouts.splice(first);
    const closed = closing.map(({ layout }) => layout);
    const uncovered = difference(compact(closing.map(({ covered }) => covered)), closed);
    for (const layout of closed) {
      const pane = layout.getDefinition().appendTo;
      if (pane.layoutRef === layout) this.#empty(pane);
      else layout.dispose();
    }
    if (skipAttachPrevious) {
      for (const layout of uncovered) this.#disposeUnlessNeeded(layout);
    } else {
      const { fullScreen } = this.#dynamicLayouts.at(-1)?.layout.getDefinition() ?? {};
      const definitions = uncovered.map((layout) => layout.getDefinition());
      this.#arrangePanes(definitions, fullScreen);
      for (const layout of uncovered) this.#show(layout);
      uncovered.at(-1)?.takeFocus();
    }
  }

  /** Has kept layouts load again, or be built anew, because what they show has changed. */
  invalidateLayouts(invalidation: Invalidation): void {
    for (const [cacheId, layout] of this.layoutCache.entries()) {
      const verdict = judgeLayout(layout, invalidation);
      if (verdict === 'obsolete') {
        this.layoutCache.remove(cacheId);
        this.#disposeUnlessNeeded(layout);
      } else if (verdict) {
        layout.needLoadParams = joinReloads(layout.needLoadParams, verdict);
      }
    }
  }

  /** Frees the layouts that are not on show, or all of them. */
  _clean({ disposeAll = false }: { disposeAll?: boolean } = {}): void {
    if (disposeAll) {
      this.disposeDynamicLayout({ disposeAll, skipAttachPrevious: true });
      this.#empty(this.rootLayout);
      this.#empty(this.recordLayout);
    }
    for (const [cacheId, layout] of this.layoutCache.entries()) {
      if (this.#isInUse(layout)) {
        layout.clean?.();
      } else {
        this.layoutCache.remove(cacheId);
        this.#disposeUnlessNeeded(layout);
      }
    }
  }

  // Pause and resume of the app

  onAppPause(): void {
    app.activeComponents.closeAll();
    for (const layout of this.getLayouts()) layout.onAppPause();
  }

  /** After a longer pause the data on show is loaded again, except what the user is changing. */
  onAppResume(): void {
    const isOutdated = Date.now() - app.tarvo.timePaused > app.config.ui.refreshOnResumeTimeout;
    for (const layout of this.getLayouts()) {
      if (isOutdated && !isBeingEdited(layout)) {
        layout.context.resetLoadFlag();
        layout.loadData();
      }
      layout.onAppResume();
    }
  }
}

function isBeingEdited(layout: ScreenLayout): boolean {
  return layout.getDefinition().baseType === 'edit' || layout._components.some((view) => view.isEditView());
}

function draw(layout: ScreenLayout): void {
  layout.render();
  // The views that the drawing has made have a say in the header.
  addHeader(layout);
  layout.isDrawn = true;
}

/** Lays values that another screen has loaded over the record, as if the server had sent them. */
function fillRecord({ model, options }: ScreenLayout, { id, ...values }: Attributes): void {
  const isRecordScreen = ['detail', 'edit'].includes(options.baseType ?? '');
  if (!model || !isRecordScreen || model.id !== id) return;
  model.inSync = true;
  model.set(values, { method: 'read' });
  model.inSync = false;
}

/** An alert lives for a few screens: each new one counts. */
function countScreenForAlerts(): void {
  for (const alert of app.alert.getAll().values()) {
    alert.viewCounter += 1;
    if (alert.viewCounter >= app.config.ui.maxAlertsPerLayout) app.alert.dismiss(alert.key);
  }
}
