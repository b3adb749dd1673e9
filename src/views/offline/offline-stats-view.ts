/*
 * Combines two sources on one screen: record counts from the device's storage, and the state of
 * the bulk loader. The first successful count renders the screen, and later ones only replace
 * numbers in the existing rows. Progress events refresh the download and recount what has changed,
 * so the counts kept in the view fill in for modules that a partial count leaves out. Counting and
 * pausing are asynchronous, so the view checks that it still exists before it draws again.
 */
import { partition, sumBy } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BulkLoaderState } from '../../offline/bulk/bulk-loader';
import { getOfflineModules, getReferenceModules } from '../../offline/offline-modules';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { hasCellularChoice, isCellularAllowed, toggleCellular } from './cellular-choice';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    offlineStats: typeof OfflineStatsView;
  }
}

interface ModuleRow {
  /** Name of the module. */
  name: string;
  /** The module's label. */
  moduleName: string;
  /**
   * The latest known number of records on the device, or 0 if the module hasn't been counted.
   */
  count: number;
}

/** Texts for the state of the download and for its button. */
const TEXTS: Record<BulkLoaderState['state'], { status: string; button: string }> = {
  working: { status: 'LBL_BULK_LOAD_STATUS_DOWNLOADING', button: 'LBL_BULK_LOAD_BTN_PAUSE' },
  idle: { status: 'LBL_BULK_LOAD_STATUS_IDLE', button: 'LBL_BULK_LOAD_BTN_DOWNLOAD' },
  paused_by_connection: {
    status: 'LBL_BULK_LOAD_STATUS_WAITING_FOR_CONNECTION',
    button: 'LBL_BULK_LOAD_BTN_PAUSE',
  },
  paused_by_user: { status: 'LBL_BULK_LOAD_STATUS_PAUSED', button: 'LBL_BULK_LOAD_BTN_RESUME' },
};

/** Shows how many records of each module are on the device, and the download that adds more. */
export class OfflineStatsView extends StaticView {
  override _stringType = 'offline-stats';
  override template = 'offline-stats';
  override className = 'offline-screen scroll';
  readonly bulkLoaderEnabled = app.config.offline.bulkLoad.enabled;
  readonly hasCellularChoice = hasCellularChoice();
  /** Undefined until the records are counted. */
  modules?: ModuleRow[];
  /** Counting the records has failed. */
  hasFailed = false;

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.#count();
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .offline__start-stop-btn': () => this.#startOrStop(),
      'change .js-checkbox-toggle--cellular': () => {
        // The setting must change first, because the loader is then told to look at the connection
        // again, and the texts are drawn from its resulting state.
        toggleCellular();
        app.bulkLoader?.processChangingConnection();
        this.#showDownload();
      },
      'click .offline-stats__retry': () => this.#count(),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:bulkload:progress': (step, page) => {
        this.#showDownload();
        // These steps only refresh the download texts. Other steps recount the module of the page,
        // or all modules if the event brings no page object.
        if (step === 'start' || step === 'page_start') return;
        this.#count(typeof page === 'object' ? [page.module] : undefined);
      },
      'offline:cleanup:completed': () => {
        this.#showDownload();
        // A cleanup can affect any module, so everything is counted again.
        this.#count();
      },
    };
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // Rendering replaces the markup, so the texts and icons that were set directly in it have to
    // be set again.
    if (this.bulkLoaderEnabled) this.#showDownload();
  }

  // For the template

  get failureText(): string {
    return app.lang.get('ERR_OFFLINE');
  }

  /**
   * Read anew each time, because the checkbox on this screen can change the setting between two
   * renders.
   */
  get isCellularAllowed(): boolean {
    return isCellularAllowed();
  }

  get totalRecordsCount(): number {
    // Gives 0 while the modules are still undefined.
    return sumBy(this.modules, 'count');
  }

  // Records

  /**
   * Counts the records of some or all modules. Renders the whole screen the first time, then only updates the
   * numbers.
   */
  async #count(modules?: string[]): Promise<void> {
    try {
      const stats = await app.offline?.storage?.space.getStats(modules);
      // The view may have been closed during the count. Without storage there is no result, and
      // the screen stays as it is.
      if (!stats || this.disposed) return;
      this.hasFailed = false;
      // Must be read before the rows are assigned, or the first count would never render the
      // screen.
      const isFirst = !this.modules;
      this.modules = this.#listRows(stats.count);
      if (isFirst) this.render();
      else this.#showCounts();
    } catch (error) {
      logError('Records on the device were not counted. ', error);
      this.hasFailed = true;
      // Outdated numbers are better than none.
      if (!this.disposed && !this.modules) this.render();
    }
  }

  /** The user's own modules, followed by the ones that other records refer to. */
  #listRows(fresh: Record<string, number>): ModuleRow[] {
    // A partial count has only some modules. If it returns 12 for Contacts alone, Contacts becomes
    // 12 and Accounts keeps its earlier 40.
    const rows = getOfflineModules().map((name) => ({
      name,
      moduleName: app.lang.getModuleName(name, { plural: true }),
      count: fresh[name] ?? this.modules?.find((row) => row.name === name)?.count ?? 0,
    }));
    const sorted = rows.sort((a, b) => a.moduleName.localeCompare(b.moduleName));
    // Partition keeps the order within both groups, so each stays sorted by label. The names B, C
    // and A, where only A is a reference module, end up as B, C, A.
    return partition(sorted, ({ name }) => !getReferenceModules().includes(name)).flat();
  }

  #showCounts(): void {
    this.$('.total-count').text(this.totalRecordsCount);
    for (const { name, count } of this.modules ?? []) this.#findRow(name).find('.lbl-count').text(count);
  }

  #findRow(module: string): JQuery {
    // Compares the data attribute in code, so a module name never has to be escaped for a
    // selector.
    return this.$('.offline-stats__module').filter((_index, { dataset }) => dataset.module === module);
  }

  // Download

  #showDownload(): void {
    const { bulkLoader } = app;
    if (!bulkLoader) return;
    // The loader's state gives the text and the button, and its cache gives the last completed
    // download and the result for each module.
    const state = bulkLoader.getState();
    const { lastCompletedTs, status } = bulkLoader.getCache();
    // Keep the text between two modules.
    if (bulkLoader.isWaitingForWifi()) this.#setStatusText('LBL_BULK_LOAD_STATUS_WAITING_FOR_WIFI');
    else if (state.state !== 'working' || state.module) this.#setStatusText(TEXTS[state.state].status, state);
    this.$('.offline__start-stop-btn').text(app.lang.get(TEXTS[state.state].button));
    this.$('.offline-stats__last').toggleClass('hide', !lastCompletedTs);
    if (lastCompletedTs) this.$('.offline-stats__last-time').text(app.date(lastCompletedTs).formatUser());
    // A module with status 200 has its icon hidden, so the error class it also gets doesn't show.
    // Any other status except in_progress appears as an error.
    for (const [module, progress] of Object.entries(status)) {
      this.#findRow(module)
        .find('.offline-icon')
        .toggleClass('hide', progress.status === 200)
        .toggleClass('status-warning', progress.status === 'in_progress')
        .toggleClass('status-error', progress.status !== 'in_progress');
    }
  }

  #setStatusText(label: string, state?: BulkLoaderState): void {
    // Only a working loader with a current module has a name and a count to put into the text.
    const values =
      state?.state === 'working' && state.module
        ? { module: app.lang.getModuleName(state.module, { plural: true }), count: state.count }
        : {};
    this.$('.offline-stats__status').text(app.lang.get(label, undefined, values));
  }

  async #startOrStop(): Promise<void> {
    const { bulkLoader } = app;
    const $button = this.$('.offline__start-stop-btn');
    // The class marks a pause that is still under way, so a second click does nothing until it
    // ends.
    if (!bulkLoader || $button.hasClass('disabled')) return;
    const { state } = bulkLoader.getState();
    if (state === 'idle') await bulkLoader.queueCompleteDownload();
    else if (state === 'paused_by_user') bulkLoader.userResume();
    else {
      // Reached while working and also while waiting for a connection, since both offer a pause.
      // Pausing can take a while, so the text changes before the wait.
      this.#setStatusText('LBL_BULK_LOAD_STATUS_STOPPING');
      $button.addClass('disabled');
      await bulkLoader.userPause();
      $button.removeClass('disabled');
    }
    if (!this.disposed) this.#showDownload();
  }
}
