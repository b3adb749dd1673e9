import { isEmpty, pick } from 'lodash-es';
import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import { loadCharts } from '../../charts/load-charts';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { pullToRefreshScroller } from '../../ui/scrolling/pull-to-refresh-scroller';
import type { DashletState, Visibility } from '../base/dashlet-states';
import { DashletView, type DashletViewOptions } from '../base/dashlet-view';
import { ChartPlace, type Charts } from './chart-place';

/** An answer as it is kept for the time without a connection, with the choices that it belongs to. */
interface KeptAnswer {
  chartData: unknown;
  filters: Attributes;
  filtersDef?: Record<string, ViewField>;
  visibility?: Visibility;
  last_fetched: number;
  /** The record on whose dashboard it was shown: the same dashlet has other data for another one. */
  parentId?: string;
}

const KEPT_DATA_ALERT = 'LATEST_AVAILABLE_DATA';
/** With these the server has refused the request: what is kept may be wrong, or not for the user any more. */
const REFUSED = [403, 412, 422];

/** Nothing that is kept may stand for the answer, or nobody waits for it any more. */
function isFinal(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false;
  return error.textStatus === 'abort' || (error.isFromCrm && REFUSED.includes(error.status));
}

/**
 * A dashlet that draws a chart of what the server answers. While offline mode is on, it keeps the latest answer, and
 * shows it when the server can't be reached.
 */
export abstract class ChartDashletView<Answer extends object = object> extends DashletView {
  override className = 'dashlet dashlet--chart';
  override template = 'chart-dashlet';
  /** The chart library. It comes with the first data. */
  declare charts: Charts;
  readonly chartPlace = new ChartPlace();
  #isLoaded = false;
  /** Whether the filters have their choices. */
  #isPrepared = false;
  #rememberedFilters: Attributes = {};

  override initialize(options: DashletViewOptions): void {
    this.isManager = Boolean(app.user.get('is_manager'));
    super.initialize(options);
    pullToRefreshScroller({ view: this });
  }

  // What the kinds of dashlets do

  /** Asks once for what the filters offer, before the first data. */
  prepareFilters?(): Promise<void>;

  abstract fetchData(): Promise<Answer>;

  isDataEmpty(answer: Answer): boolean {
    return isEmpty(answer);
  }

  /** Draws the answer. False when there is nothing in it to draw. */
  abstract showData(answer: Answer): boolean;

  // Loading

  override async loadData({ forceFetch }: LoadOptions = {}): Promise<void> {
    if (this.#isLoaded && !forceFetch) return;
    this.abortActiveRequests();
    await this.loadContent(
      async () => {
        const [answer] = await Promise.all([this.#fetchOrRecall(), this.loadCode()]);
        return answer;
      },
      ({ answer, kept }) => {
        app.alert.dismiss(KEPT_DATA_ALERT);
        if (kept) this.#applyKept(kept);
        this.#isLoaded = !kept;
        if (this.isDataEmpty(answer)) return false;
        // A chart needs to know how much room it has.
        this.showNotice();
        const { title } = membersOf(answer);
        // Reports are often called like their dashlets.
        if (typeof title === 'string') this.dataTitle = title === this.title ? '' : title;
        this.trigger('dashlet:titled');
        return this.showData(answer);
      },
    );
  }

  override get isDue(): boolean {
    const isKept = !this.#isLoaded && this.notice === undefined;
    return super.isDue || isKept;
  }

  async loadCode(): Promise<void> {
    this.charts = await loadCharts();
  }

  override abortActiveRequests(): boolean {
    this.#isLoaded = false;
    return super.abortActiveRequests();
  }

  async #fetchOrRecall(): Promise<{ answer: Answer; kept?: KeptAnswer }> {
    try {
      if (!this.#isPrepared) await this.prepareFilters?.();
      this.#isPrepared = true;
      const answer = await this.fetchData();
      if (!this.isDataEmpty(answer)) this.#keep(answer);
      return { answer };
    } catch (error) {
      const kept = isFinal(error) ? undefined : await this.#recall();
      if (!kept) throw error;
      // What is kept stands for it.
      explainFailure(error);
      // It was written from an answer of this dashlet.
      return { answer: kept.chartData as Answer, kept };
    }
  }

  #keep(chartData: Answer): void {
    const { filters, filtersDef, visibility } = this.viewState;
    const kept: KeptAnswer = {
      chartData,
      filters: filters.toJSON(),
      filtersDef,
      visibility,
      last_fetched: Date.now(),
      parentId: this.options.parentModel?.id,
    };
    this.cacheStorage
      ?.set(this.meta.id, kept)
      .catch((error) => logError("Couldn't cache chart data: ", error));
  }

  async #recall(): Promise<KeptAnswer | undefined> {
    const kept: Partial<KeptAnswer> = { ...membersOf(await this.cacheStorage?.get(this.meta.id)) };
    const isOfThisRecord = kept.parentId === this.options.parentModel?.id;
    if (!kept.chartData || !isOfThisRecord) return undefined;
    return { chartData: kept.chartData, filters: {}, last_fetched: 0, ...kept };
  }

  /** Puts the choices back with which the data was loaded, and says how old it is. */
  #applyKept({ filters, filtersDef, visibility, last_fetched }: KeptAnswer): void {
    if (filtersDef) this.viewState.filtersDef = filtersDef;
    this.viewState.filters.set(filters, { silent: true });
    this.viewState.visibility = visibility;
    if (this._rendered && this.dashletOptionsEnabled()) this.renderDashletOptions();
    const lastFetched = app.date(last_fetched).fromNow();
    const messages = app.lang.get('LBL_SHOWING_CACHED_DATA', undefined, { lastFetched });
    app.alert.show(KEPT_DATA_ALERT, { level: 'warning', messages, autoClose: false, closeable: true });
  }

  // Filters

  override updateFiltersViewState(state?: DashletState): void {
    this.#rememberedFilters = state?.filters ?? {};
  }

  /**
   * Puts fields for the filters into the bar, once their choices are known, with the values to begin with. What the
   * user has chosen the last time holds for these fields, and for nothing else that is kept beside them.
   */
  offerFilters(fields: ViewField[], values: Attributes): void {
    const { filters } = this.viewState;
    const definitions = fields.map((field) => [field.name, { ...field, view: 'edit' }]);
    this.viewState.filtersDef = Object.fromEntries(definitions);
    const chosen = pick(this.#rememberedFilters, Object.keys(this.viewState.filtersDef));
    filters.set({ ...values, ...chosen }, { silent: true });
    if (this._rendered) this.renderDashletOptions();
  }

  // Drawing

  override onAfterRender(): void {
    super.onAfterRender();
    const place = this.$('.fv-chart').get(0);
    if (place) this.chartPlace.moveTo(place);
  }

  override onBeforeHide(): void {
    this.chartPlace.hideTooltip();
    app.alert.dismiss(KEPT_DATA_ALERT);
    super.onBeforeHide();
  }

  protected override _dispose(): void {
    this.chartPlace.destroy();
    super._dispose();
  }
}
