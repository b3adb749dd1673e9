import { isEmpty } from 'lodash-es';
import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import type { ChartData } from '../../charts/base/chart-data';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { pullToRefreshScroller } from '../../ui/scrolling/pull-to-refresh-scroller';
import { type AlertChoice, type Choices, DashletView, type DashletViewOptions } from '../base/dashlet-view';
import { toUserCurrency, writeShortUserAmount, writeUserAmount } from './chart-locality';
import { ChartPlace, type Charts, type FollowedChart } from './chart-place';

/** A response that is cached for offline use, with the choices that it was loaded for. */
interface KeptAnswer extends Choices {
  chartData: unknown;
  last_fetched: number;
  /** The record whose dashboard showed the dashlet. The same dashlet has different data for other records. */
  parentId?: string;
  /** The user's currency then. The server has converted some amounts to it. */
  currencyId?: string;
}

/** What a load has brought. */
interface Loaded<Answer> {
  /** Extensions may pass on nothing. */
  answer?: Answer | null;
  /** Set if the response comes from the cache. */
  kept?: KeptAnswer;
  /** The load has failed, and an extension has shown why. */
  isExplained?: boolean;
}

/** Gets an error or the answer. */
type AnswerCallback = (error: unknown, answer?: unknown) => void;

const takeAnswer = (ask: (callback: AnswerCallback) => void): Promise<unknown> =>
  new Promise((resolve, reject) => ask((error, answer) => (error ? reject(error) : resolve(answer))));

/** Returns the chart library. The app loads it while idle, so that charts also work offline. */
export async function loadCharts(): Promise<Charts> {
  const { library } = await app.areas.load('charts');
  return library;
}

const KEPT_DATA_ALERT = 'LATEST_AVAILABLE_DATA';
/**
 * With these status codes the server refuses the request. The cached data may be wrong, or the user may no longer see
 * it, or its report was deleted.
 */
const REFUSED = [403, 404, 412, 422];

/** Whether cached data can't replace the response, or the user no longer waits for it. */
function isFinal(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false;
  return error.textStatus === 'abort' || (error.isFromCrm && REFUSED.includes(error.status));
}

/**
 * Draws a chart from the server's response. While offline mode is on, it caches the latest response and shows it when
 * the server can't be reached.
 */
export class ChartDashletView<Answer extends object = object> extends DashletView {
  override className = 'dashlet dashlet--chart';
  override template = 'chart-dashlet';
  /** The chart library. It loads with the first data. */
  declare charts: Charts;
  readonly chartPlace = new ChartPlace(() => {
    this.updateChartLegend();
    this.rerenderChart();
  });
  #hasContent = true;
  /** The last load got no answer from the server. What is on show comes from the cache or an extension. */
  #lacksAnswer = false;
  /** The day on which the options of the filters were loaded. Tomorrow, the current quarter may be another one. */
  #preparedOn = '';

  override initialize(options: DashletViewOptions): void {
    this.isManager = Boolean(app.user.get('is_manager'));
    super.initialize(options);
    pullToRefreshScroller({ view: this });
  }

  // For subclasses

  /** Loads the options of the filters, before the first data of each day. */
  prepareFilters?(): Promise<void>;

  /** The filters depend on something that has changed. The next load prepares them again. */
  forgetFilters(): void {
    this.#preparedOn = '';
  }

  async fetchData(): Promise<Answer> {
    if (!this.#isInitialized) await takeAnswer((callback) => this.loadInitData(callback));
    this.#isInitialized = true;
    // Only the dashlet that asks for the data knows its type.
    return (await takeAnswer((callback) => this.loadChartData(callback))) as Answer;
  }

  /** Called once for each load, before the other methods get the response. */
  readAnswer(_answer: Answer): void {}

  isDataEmpty(answer: Answer): boolean {
    return isEmpty(answer);
  }

  /** Whether a cached response is still what the user wants to see. Filters in the toolbar return with it. */
  fitsChoice(_answer: Answer): boolean {
    return true;
  }

  /** Draws the response. Returns false if there is nothing to draw. */
  showData(answer: Answer): boolean {
    const { responseDataAttr } = this;
    if (responseDataAttr && isEmpty(membersOf(answer)[responseDataAttr])) return false;
    this.processData(answer);
    return true;
  }

  // For extensions that load with callbacks and draw their chart themselves

  /** The chart, and the data that it draws. */
  chart: FollowedChart | null = null;
  chartData: ChartData | null = null;
  /** The chart shows the latest data. Set it to false to load again the next time. */
  loaded = false;
  /** The member of the response that must not be empty. */
  responseDataAttr: string | null = 'data';
  #isInitialized = false;

  /** Loads what the chart needs before its first data. */
  loadInitData(callback: AnswerCallback): void {
    callback(null);
  }

  loadChartData(callback: AnswerCallback): void {
    callback(null);
  }

  /** `loadDataError` gets this in place of an error if the answer is empty. */
  readonly ERR_NO_DATA_AVAILABLE = 'NO_DATA_AVAILABLE';
  #isLeftToApp = false;

  /**
   * Shows the cached data, or why there is none. An extension that overrides this method to show something else doesn't
   * call it.
   */
  loadDataError(_error: unknown): void {
    this.#isLeftToApp = true;
  }

  /** Whether the app has to say what is wrong. */
  #isUnexplained(error: unknown): boolean {
    this.#isLeftToApp = false;
    this.loadDataError(error);
    return this.#isLeftToApp;
  }

  /** Returns a function that writes an amount of the company's currency in the user's, without decimals. */
  getUserCurrencyFormatter(): (amount: unknown) => string {
    return (amount) => writeUserAmount(toUserCurrency(amount));
  }

  /** The same in short form, for example €1.2M. */
  getUserCurrencyFormatterSi(): (amount: unknown, digits?: number) => string {
    return (amount, digits) => writeShortUserAmount(this.charts, toUserCurrency(amount), digits || 2);
  }

  /** Sets the filters in the toolbar to what the user chose earlier, and the others to these values. */
  setFilters(values: Attributes): void {
    this.presetFilters(values);
  }

  /** Caches and draws a new response that isn't empty. */
  loadDataSuccess(answer: Answer): void {
    this.#keep(answer);
    this.#draw(answer);
  }

  /** Draws the chart again after its data has changed. */
  updateChart(): void {
    this.renderChart();
  }

  /** Adapts the legend to the size of the dashlet, for example after the user has rotated the phone ... */
  updateChartLegend(): void {
    this.chartPlace.limitLegends();
  }

  /** ... and then the whole chart. */
  rerenderChart(): void {
    this.chartPlace.redraw();
  }

  /** Says that the dashlet is loading, until `hidePreloader` is called. */
  showPreloader(): void {
    this.showNotice('loading');
  }

  hidePreloader(): void {
    if (this.notice === 'loading') this.showNotice();
  }

  /** Creates the chart. */
  prepareChartObject(): void {}

  processData(_answer: Answer): void {
    this.prepareChartObject();
    this.renderChart();
  }

  /** Removes the former drawing. Returns the number of series, so that the dashlet only draws if there are any. */
  renderChart(): unknown {
    this.$('.fv-chart > svg').remove();
    if (this.chart) this.chartPlace.follow(this.chart);
    return this.chartData?.data?.length ?? 0;
  }

  // Loading

  override async loadData({ forceFetch, partialLoad }: ReloadOptions = {}): Promise<void> {
    if (this.loaded && !forceFetch && !partialLoad) return;
    this.abortActiveRequests();
    await this.loadContent(
      async () => {
        const [loaded] = await Promise.all([this.#fetchOrRecall(), this.loadCode()]);
        return loaded;
      },
      ({ answer, kept, isExplained }) => {
        app.alert.dismiss(KEPT_DATA_ALERT);
        this.#lacksAnswer = Boolean(kept || isExplained);
        if (isExplained) return true;
        if (kept) this.#applyKept(kept);
        this.loaded = !kept;
        const isDrawn = Boolean(answer) && this.#take(answer as Answer, !kept);
        return isDrawn || !this.#isUnexplained(this.ERR_NO_DATA_AVAILABLE);
      },
    );
  }

  /** Returns false if there is nothing to draw. */
  #take(answer: Answer, isNew: boolean): boolean {
    this.readAnswer(answer);
    if (this.isDataEmpty(answer)) return false;
    // An extension may draw something else.
    this.#hasContent = true;
    if (isNew) this.loadDataSuccess(answer);
    else this.#draw(answer);
    return this.#hasContent;
  }

  #draw(answer: Answer): void {
    // Remove the notice first, because the chart measures the available space.
    this.showNotice();
    const { title } = membersOf(answer);
    // Reports often have the same name as their dashlet.
    if (typeof title === 'string') this.dataTitle = title === this.title ? '' : title;
    this.trigger('dashlet:titled');
    this.#hasContent = this.showData(answer);
  }

  override get isDue(): boolean {
    return super.isDue || (this.#lacksAnswer && this.notice === undefined);
  }

  async loadCode(): Promise<void> {
    this.charts = await loadCharts();
  }

  override abortActiveRequests(): boolean {
    this.loaded = false;
    return super.abortActiveRequests();
  }

  async #fetchOrRecall(): Promise<Loaded<Answer>> {
    try {
      const today = new Date().toDateString();
      if (this.#preparedOn !== today) await this.prepareFilters?.();
      this.#preparedOn = today;
      return { answer: await this.fetchData() };
    } catch (error) {
      const isAborted = error instanceof HttpError && error.textStatus === 'abort';
      if (!isAborted && !this.#isUnexplained(error)) return { isExplained: true };
      const kept = isFinal(error) ? undefined : await this.#recall();
      if (!kept) throw error;
      // The cached response replaces the failed one.
      explainFailure(error);
      // This dashlet cached the data, so its type is known.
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
      currencyId: app.currency.getUserCurrencyId(),
    };
    this.cacheStorage
      ?.set(this.meta.id, kept)
      .catch((error) => logError("Couldn't cache chart data: ", error));
  }

  async #recall(): Promise<KeptAnswer | undefined> {
    const kept: Partial<KeptAnswer> = { ...membersOf(await this.cacheStorage?.get(this.meta.id)) };
    const ownCurrency = app.currency.getUserCurrencyId();
    const { chartData, parentId, currencyId = ownCurrency } = kept;
    const isOfThisRecord = parentId === this.options.parentModel?.id;
    if (!chartData || !isOfThisRecord || currencyId !== ownCurrency) return undefined;
    if (!this.fitsChoice(chartData as Answer)) return undefined;
    return { last_fetched: 0, ...kept, chartData };
  }

  /** Restores the choices that the data was loaded for, and shows how old it is. */
  #applyKept(kept: KeptAnswer): void {
    // The next load starts from the user's own choices and the current period again.
    this.forgetFilters();
    this.applyViewState(kept);
    const lastFetched = app.date(kept.last_fetched).fromNow();
    const messages = app.lang.get('LBL_SHOWING_CACHED_DATA', undefined, { lastFetched });
    app.alert.show(KEPT_DATA_ALERT, { level: 'warning', messages, autoClose: false, closeable: true });
  }

  // Filters

  /** Adds the filter fields to the toolbar once their options are known, and sets their initial values. */
  offerFilters(fields: ViewField[], values: Attributes): void {
    const definitions = fields.map((field) => [field.name, { ...field, view: 'edit' }]);
    this.viewState.filtersDef = Object.fromEntries(definitions);
    this.presetFilters(values);
    if (this._rendered) this.renderDashletOptions();
  }

  // Rendering

  override onAfterRender(): void {
    super.onAfterRender();
    const place = this.$('.fv-chart').get(0);
    if (place) this.chartPlace.moveTo(place);
    if (this.chart && this.chartData) this.renderChart();
  }

  override onBeforeHide(): void {
    this.chartPlace.hideTooltip();
    super.onBeforeHide();
  }

  override dismissDashletAlerts(choice?: AlertChoice): void {
    super.dismissDashletAlerts(choice ?? { alertId: KEPT_DATA_ALERT });
  }

  protected override _dispose(): void {
    this.chartPlace.destroy();
    super._dispose();
  }
}
