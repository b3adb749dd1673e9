import { compact, difference, pick, xor } from 'lodash-es';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type Change, judgeChange } from './judge-change';
import { KeyedStack } from './keyed-stack';
import { canKeepLayout, getLayoutCacheId, type LayoutCacheId } from './layout-cache-id';
import { getPanes } from './layout-definitions';
import { type Invalidation, joinReloads, judgeLayout, type Verdict } from './layout-invalidation';
import { prepareContext } from './prepared-context';
import { addHeader } from './screen-header';
import type { ScreenLayout } from './screen-layout';
import type { OpenAgain, PaneHolder, PlacedDefinition, ScreenOptions } from './screen-options';

export interface DisposeDynamicOptions {
  disposeAll?: boolean;
  /** Keeps the covered layouts hidden because another screen follows. */
  skipAttachPrevious?: boolean;
  layoutsToDispose?: number;
}

export interface CleanOptions {
  disposeAll?: boolean;
  /** Dashboards can't load their lists again without a connection. */
  keepsDashboards?: boolean;
}

/** How the cover of a pane fades when a cached layout returns. Times are in milliseconds. */
const FADE = { preAnimationDelay: 0, animationLength: 200 };

interface DynamicLayout {
  layout: ScreenLayout;
  /** The layout below it, in the same pane. */
  covered: ScreenLayout | null;
  /** The layout that gets the focus back. A full screen also hides the other pane, and can have been opened from there. */
  opener?: ScreenLayout | null;
}

/** Shows the layouts of a screen in the panes of the page, and caches the latest ones. */
export class LayoutManager {
  readonly layoutCacheSize = 10;
  /** Cached layouts, the latest one last. */
  readonly layoutCache = new KeyedStack<LayoutCacheId, ScreenLayout>();
  /** The list pane of a tablet, or the only pane of a phone. */
  declare rootLayout: PaneHolder;
  /** The record pane of a tablet. */
  declare recordLayout: PaneHolder;
  /** Open dynamic layouts from bottom to top. */
  readonly #dynamicLayouts: DynamicLayout[] = [];

  init({ rootHolder, recordHolder }: { rootHolder: HTMLElement; recordHolder: HTMLElement }): this {
    this.rootLayout = { el: rootHolder, layoutRef: null };
    this.recordLayout = { el: recordHolder, layoutRef: null };
    return this;
  }

  // Visible layouts

  /**
   * Returns the visible layouts, starting with the root pane. `withCovered` adds those below dynamic layouts, from top
   * to bottom.
   */
  getLayouts({ withCovered = false } = {}): ScreenLayout[] {
    const covered = withCovered ? this.#dynamicLayouts.map((each) => each.covered).reverse() : [];
    return compact([this.rootLayout.layoutRef, this.recordLayout.layoutRef, ...covered]);
  }

  /**
   * Returns a function that tells whether the user is still on the same screen, and hasn't gone on or tapped twice. `awaitHere`
   * asks it for most callers.
   */
  watchShown(): () => boolean {
    const find = () => [app.navigation.history.getCurrentStep(), this.#dynamicLayouts.at(-1)?.layout];
    const shown = find();
    return () => !xor(shown, find()).length;
  }

  getRootLayout(): ScreenLayout | null {
    return this.rootLayout.layoutRef;
  }

  /** On a phone, this is the only visible layout. */
  getRecordLayout(): ScreenLayout | null {
    return this.#recordPane.layoutRef;
  }

  get #recordPane(): PaneHolder {
    return app.isTablet ? this.recordLayout : this.rootLayout;
  }

  isDynamicLayoutLoaded(): boolean {
    return this.#dynamicLayouts.length > 0;
  }

  /** Returns how to open the dynamic layouts again, from bottom to top: all of them, or those that return with Back. */
  getOpenings({ withBack = false } = {}): OpenAgain[] {
    const definitions = this.#dynamicLayouts.map(({ layout }) => layout.getDefinition());
    const returning = definitions.filter(({ returnsWithBack }) => returnsWithBack || !withBack);
    return returning.flatMap(({ openAgain }) => openAgain ?? []);
  }

  /** Returns whether a dynamic layout covers both panes of a tablet. */
  isDynamicFullScreenLayoutLoaded(): boolean {
    const { fullScreen } = this.#dynamicLayouts.at(-1)?.layout.getDefinition() ?? {};
    return Boolean(fullScreen && this.recordLayout.layoutRef);
  }

  // Showing a screen

  /** Shows a screen and returns its layouts, starting with the root pane. */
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
    // On a tablet, the user has opened the record and not the list beside it.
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

  /** Arranges the panes before the layouts are rendered, so that they render at their final width. */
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
    if (definition.isDynamic) this.#dynamicLayouts.push({ layout, ...this.#findOrigin(definition) });
    if (cacheId) this.#keep(cacheId, layout);
    this.#show(layout);
    return layout;
  }

  #findOrigin({ appendTo, fullScreen }: PlacedDefinition): Omit<DynamicLayout, 'layout'> {
    const { layoutRef: covered } = appendTo;
    const shown = this.getLayouts();
    const opener = shown.find(({ el }) => el.contains(document.activeElement));
    return { covered, opener: opener ?? (fullScreen ? shown.at(-1) : covered) };
  }

  #build(definition: PlacedDefinition): ScreenLayout {
    const { appendTo, layoutClass, ...options } = definition;
    const layout = app.view.createLayout({
      ...options,
      type: layoutClass ?? options.type,
      context: options.context ?? prepareContext(definition, this.#findParent(definition)),
      def: definition,
    });
    // Every layout class extends the app's own, which handles all others.
    return layout as ScreenLayout;
  }

  /** Returns the parent record from the latest screen that shows it. */
  #findParent({ parentModelId }: PlacedDefinition): TarvoBean | undefined {
    if (!parentModelId) return undefined;
    const records = this.layoutCache.entries().map(([, { model }]) => model);
    return records.findLast((record) => record?.id === parentModelId);
  }

  /** Puts a layout into its pane and removes the previous one. */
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

  // Caching and disposing layouts

  #keep(cacheId: LayoutCacheId, layout: ScreenLayout): void {
    this.layoutCache.remove(cacheId);
    this.layoutCache.push(cacheId, layout);
    const oldest = this.layoutCache.count() > this.layoutCacheSize && this.layoutCache.shift();
    if (oldest) this.#disposeUnlessNeeded(oldest);
  }

  /** Disposes a layout that can't appear again: it is neither visible, nor covered, nor cached. */
  #disposeUnlessNeeded(layout: ScreenLayout): void {
    if (!this.#isInUse(layout) && !this.layoutCache.has(layout)) layout.dispose();
  }

  #isInUse(layout: ScreenLayout): boolean {
    const isOnShow = this.getLayouts().includes(layout);
    return isOnShow || this.#dynamicLayouts.some((each) => each.layout === layout || each.covered === layout);
  }

  /** Closes dynamic layouts and shows the ones below. */
  disposeDynamicLayout({
    disposeAll = false,
    skipAttachPrevious = false,
    layoutsToDispose = 1,
  }: DisposeDynamicOptions = {}): void {
    const first = disposeAll ? 0 : Math.max(0, this.#dynamicLayouts.length - layoutsToDispose);
    const closing = this.#dynamicLayouts.splice(first);
    const closed = closing.map(({ layout }) => layout);
    const uncovered = difference(compact(closing.map(({ covered }) => covered)), closed);
    // The upper ones return what the user has entered there to the forms below.
    for (const layout of [...closed].reverse()) {
      const { appendTo: pane, openAgain } = layout.getDefinition();
      // Only the way back from another screen leads here again. What the user does there can change which records are listed.
      if (skipAttachPrevious) layout.needLoadParams = true;
      else if (openAgain) this.layoutCache.remove(openAgain);
      if (pane.layoutRef === layout) this.#empty(pane);
      else this.#disposeUnlessNeeded(layout);
    }
    if (skipAttachPrevious) {
      for (const layout of uncovered) this.#disposeUnlessNeeded(layout);
    } else {
      const { fullScreen } = this.#dynamicLayouts.at(-1)?.layout.getDefinition() ?? {};
      const definitions = uncovered.map((layout) => layout.getDefinition());
      this.#arrangePanes(definitions, fullScreen);
      for (const layout of uncovered) this.#show(layout);
      const opener = this.getLayouts().find((layout) => layout === closing[0]?.opener);
      (opener ?? uncovered.at(-1))?.takeFocus();
    }
  }

  /**
   * Lets the screens that a change concerns load again when they are next shown. The app calls this by itself when the user saves
   * or deletes a record. Call it if the server creates or changes records in another way.
   */
  noteChange(change: Change): void {
    this.#mark((layout) => judgeChange(layout, change));
  }

  /** Marks chosen layouts to be loaded again, or built anew because their look has changed. */
  invalidateLayouts(invalidation: Invalidation): void {
    this.#mark((layout) => judgeLayout(layout, invalidation));
  }

  #mark(judge: (layout: ScreenLayout) => Verdict): void {
    for (const [cacheId, layout] of this.layoutCache.entries()) {
      const verdict = judge(layout);
      if (verdict === 'obsolete') {
        this.layoutCache.remove(cacheId);
        this.#disposeUnlessNeeded(layout);
      } else if (verdict) {
        layout.needLoadParams = joinReloads(layout.needLoadParams, verdict);
      }
    }
  }

  /** Disposes the hidden layouts, or all of them. */
  _clean({ disposeAll = false, keepsDashboards = false }: CleanOptions = {}): void {
    if (disposeAll) {
      this.disposeDynamicLayout({ disposeAll, skipAttachPrevious: true });
      this.#empty(this.rootLayout);
      this.#empty(this.recordLayout);
    }
    for (const [cacheId, layout] of this.layoutCache.entries()) {
      if (this.#isInUse(layout)) {
        layout.clean?.();
      } else if (!keepsDashboards || layout.options.baseType !== 'dashboard') {
        this.layoutCache.remove(cacheId);
        this.#disposeUnlessNeeded(layout);
      }
    }
  }

  // Pause and resume

  onAppPause(): void {
    app.activeComponents.closeAll();
    for (const layout of this.getLayouts()) layout.onAppPause();
  }

  /** After a longer pause, reloads the data. */
  onAppResume(): void {
    // The phone's clock may have been set back meanwhile.
    const pause = Math.abs(Date.now() - app.tarvo.timePaused);
    this.reloadOldScreens({ isLong: pause > app.config.ui.refreshOnResumeTimeout });
    for (const layout of this.getLayouts()) layout.onAppResume();
  }

  /**
   * Reloads the screens from another day or time zone, or all after a long time, except where the user is editing. Hidden
   * screens reload when they are shown again.
   */
  reloadOldScreens({ isLong = false } = {}): void {
    const open = this.getLayouts({ withCovered: true });
    const kept = this.layoutCache.entries().map(([, layout]) => layout);
    for (const layout of new Set([...kept, ...open])) {
      const isOutdated = layout.updateDates() || isLong;
      if (!isOutdated) continue;
      if (kept.includes(layout)) layout.needLoadParams = true;
      if (open.includes(layout) && !isBeingEdited(layout)) reload(layout);
    }
  }
}

function reload(layout: ScreenLayout): void {
  layout.needLoadParams = undefined;
  layout.context.resetLoadFlag();
  layout.loadData();
}

function isBeingEdited(layout: ScreenLayout): boolean {
  return layout.getDefinition().baseType === 'edit' || layout._components.some((view) => view.isEditView());
}

function draw(layout: ScreenLayout): void {
  layout.render();
  // The header depends on the views, which only exist after rendering.
  addHeader(layout);
  layout.isDrawn = true;
}

/** Adds values that another screen has loaded to the record, as if they came from the server. */
function fillRecord({ model, options }: ScreenLayout, { id, ...values }: Attributes): void {
  const isRecordScreen = ['detail', 'edit'].includes(options.baseType ?? '');
  if (!model || !isRecordScreen || model.id !== id) return;
  model.inSync = true;
  model.set(values, FROM_SERVER);
  model.inSync = false;
}

/** Closes alerts after a few screen changes. Counts each new screen. */
function countScreenForAlerts(): void {
  for (const alert of app.alert.getAll().values()) {
    const { readingTime = 0 } = alert.options;
    alert.viewCounter += 1;
    const isOld = alert.viewCounter >= app.config.ui.maxAlertsPerLayout;
    if (isOld && Date.now() - alert.shownAt >= readingTime) app.alert.dismiss(alert.key);
  }
}
