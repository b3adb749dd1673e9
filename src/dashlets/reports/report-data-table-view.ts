import { logError } from '../../app/logger';
import { formatFieldNumber } from '../../fields/int/number-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isOn } from '../../framework/utils/is-on';
import { membersOf } from '../../framework/utils/members';
import { DashletView, type DashletViewOptions } from '../base/dashlet-view';
import { type Order, ReportRows, type RowsQuery } from './report-rows';
import type { ReportSource } from './report-source';
import {
  buildColumns,
  type Column,
  findCellIndex,
  findMetaColumn,
  getColumnsFromMeta,
  readGroups,
  type TableAnswer,
  type TableGroup,
} from './report-table-data';
import { tableSettingsStore } from './table-settings-store';

export interface ReportViewOptions extends DashletViewOptions {
  source: ReportSource;
}

/** A column in the template. */
interface ShownColumn extends Column {
  cell: number;
  /** The sort direction for screen readers. */
  sorting?: 'ascending' | 'descending';
}

const SORTING = { asc: 'ascending', desc: 'descending' } as const;
/** All values that servers send for a yes/no field. The groups of a summary show words for them. */
const FLAGS: unknown[] = [true, false, 1, 0, '1', '0'];

/** The rows of a report. The user can choose the columns, and sort by tapping them. */
export class ReportDataTableView extends DashletView {
  declare options: ReportViewOptions;
  override className = 'dashlet report-table';
  override template = 'report-table';
  columns: Column[] = [];
  declare rows: ReportRows;
  /** The names of the collapsed groups. */
  readonly #folded = new Set<string>();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .data-table__th': this.#onHeaderClick,
      'click .data-table__group': this.#onGroupClick,
      'click .report-table__more': () => this.#loadMore(),
      'click .report-table__refresh': () => this.loadData(),
      ...own,
    });
  }

  override initialize(options: ReportViewOptions): void {
    super.initialize(options);
    this.columns = this.#readColumns();
    this.rows = new ReportRows(options.source, (...query) => this.#fetch(...query));
  }

  #readColumns(): Column[] {
    return tableSettingsStore.get(this.meta.id) ?? buildColumns(this.settings);
  }

  /** Called when the user has selected other columns or restored the original order. */
  async updateTableSettings({ isReset = false } = {}): Promise<void> {
    this.columns = this.#readColumns();
    this.render();
    await this.#loadRows(isReset ? undefined : this.rows.chosenOrder);
  }

  // Template data

  get shownColumns(): ShownColumn[] {
    const { column: sorted, direction } = this.rows.order ?? {};
    return this.columns
      .filter(({ isHidden }) => !isHidden)
      .map((column) => ({
        ...column,
        label: app.lang.get(column.label, column.module),
        cell: findCellIndex(this.rows.answer, column, this.settings),
        sorting: isSame(column, sorted) ? SORTING[direction ?? 'asc'] : undefined,
      }));
  }

  get groups(): (TableGroup & { isFolded: boolean })[] {
    return readGroups(this.rows.answer).map((group) => ({
      ...group,
      isFolded: this.#folded.has(group.name),
      parts: group.parts.map((part) => ({ ...part, markup: this.#writeRows(part.rows) })),
    }));
  }

  /** Creates the HTML for the first rows and for those that load later. */
  #writeRows(rows: TableGroup['parts'][number]['rows']): string {
    const columns = this.shownColumns;
    const cells = rows.map((row) =>
      columns.map(({ cell, type, module, isFreezed, label }) => {
        const given = row[cell];
        const { value = given, id } = typeof given === 'object' ? membersOf(given) : {};
        const isFlag = type === 'bool' && FLAGS.includes(value);
        return {
          isFreezed,
          isFlag,
          label,
          isOn: isFlag && isOn(value),
          text: isFlag ? '' : String(value ?? ''),
          link: id && `#${module}/${encodeURIComponent(String(id))}`,
        };
      }),
    );
    return app.template.render('report-table-rows', { rows: cells });
  }

  get grandTotal(): string {
    const [total] = this.rows.answer.grandTotal ?? [];
    return total ? `${app.lang.get(total.vname ?? '', total.module)}: ${total.value}` : '';
  }

  get hasMore(): boolean {
    const { totalCount = 0, records = [] } = this.rows.answer;
    return totalCount > records.length;
  }

  get count(): string {
    const { reportType, records = [], totalCount } = this.rows.answer;
    if (reportType !== 'tabular') return '';
    const [shown, all] = [records.length, totalCount].map((number) => formatFieldNumber(number, {}));
    return `${shown} ${app.lang.get('LBL_OF')} ${all}`;
  }

  // Loading

  override getChoice(): object {
    return { ...super.getChoice(), conditions: this.options.source.filtersDef };
  }

  override async loadData(): Promise<void> {
    await this.#loadRows(this.rows.chosenOrder);
  }

  async #loadRows(order?: Order): Promise<void> {
    const [first] = this.columns;
    const ownOrder: Order | undefined = first && { column: first, direction: 'desc' };
    const show = () => {
      this.render();
      return this.#groupNames.length > 0;
    };
    await this.#showProgress(this.loadContent(() => this.rows.load(order ?? ownOrder), show));
  }

  async #loadMore(): Promise<void> {
    const addRows = (rows?: TableGroup['parts'][number]['rows']) => {
      if (this.disposed) return;
      if (!rows) this.render();
      if (!rows?.length) return;
      this.$('.data-table__body').last().append(this.#writeRows(rows));
      // Don't replace the button: it has the focus, and removing it would make the browser lay out all rows at once.
      this.$('.report-table__more').toggleClass('hide', !this.hasMore);
      this.$('.report-table__count').text(this.count);
    };
    await this.#showProgress(
      this.rows
        .loadMore()
        .then(addRows)
        .catch((error) => this.showFailure(error)),
    );
  }

  /** Visible rows stay unless the filters have changed. */
  override showFailure(error: unknown): void {
    if (!this.isContentCurrent) super.showFailure(error);
    else if (error instanceof HttpError)
      app.error.handleHttpError(error, undefined, { hasOwnFilter: true, forceAlert: true });
    else logError('Failed to load the table of a report: ', error);
  }

  async #showProgress(loading: Promise<void>): Promise<void> {
    const update = () => this.$('.data-table__scroll').attr('aria-busy', String(this.rows.isLoading));
    update();
    await loading;
    update();
  }

  async #fetch(
    { order, conditions }: RowsQuery,
    offset: number,
    maxNum = app.config.fetchLimit.reportDashlet,
  ): Promise<TableAnswer> {
    const isSummary = this.settings.reportType === 'summary';
    const answer = await this.apiCall('create', app.api.buildURL('Reports', 'retrieveSavedReportsRecords'), {
      reportType: this.settings.reportType,
      maxNum,
      offset: isSummary ? null : offset,
      record: this.options.source.id,
      // If the filters couldn't be loaded, use those of the report. Never load it without any filter.
      use_saved_filters: !conditions,
      filtersDef: conditions,
      [isSummary ? 'summaryOrderBy' : 'orderBy']: order ? [this.#writeOrder(order)] : [],
    });
    // The table checks each cell when it creates the HTML.
    return answer as TableAnswer;
  }

  #writeOrder({ column, direction }: Order): object {
    const { group_function, column_function } =
      findMetaColumn(getColumnsFromMeta(this.settings), column) ?? {};
    const sort_dir = direction === 'desc' ? 'd' : 'a';
    return { name: column.name, sort_dir, table_key: column.table, group_function, column_function };
  }

  // Taps

  #onHeaderClick({ currentTarget }: JQuery.ClickEvent): void {
    const column = this.columns.filter(({ isHidden }) => !isHidden)[Number(currentTarget.dataset.index)];
    if (!column) return;
    const { chosenOrder: order } = this.rows;
    const isAscending = isSame(column, order?.column) && order?.direction === 'asc';
    this.#loadRows({ column, direction: isAscending ? 'desc' : 'asc' });
  }

  #onGroupClick({ currentTarget }: JQuery.ClickEvent): void {
    const name = this.#groupNames[Number(currentTarget.dataset.index)] ?? '';
    this.#fold([name], !this.#folded.has(name));
  }

  get #groupNames(): string[] {
    return readGroups(this.rows.answer).map(({ name }) => name);
  }

  get areGroupsFolded(): boolean {
    const names = this.#groupNames;
    return names.length > 0 && names.every((name) => this.#folded.has(name));
  }

  /** Collapses all groups, or expands them if all are collapsed. */
  toggleGroups(): void {
    this.#fold(this.#groupNames, !this.areGroupsFolded);
  }

  #fold(names: string[], isFolded: boolean): void {
    for (const name of names) {
      if (isFolded) this.#folded.add(name);
      else this.#folded.delete(name);
    }
    const titles = this.$('.data-table__group').get();
    for (const [index, name] of this.#groupNames.entries()) {
      const title = titles[index];
      if (title) title.ariaExpanded = String(!this.#folded.has(name));
    }
    this.trigger('groups:fold');
  }

  override abortActiveRequests(): boolean {
    const isLoading = this.rows.giveUp();
    return super.abortActiveRequests() || isLoading;
  }

  // The scroll position

  protected override _render(): void {
    const { scrollLeft = 0, scrollTop = 0 } = this.#scroller ?? {};
    const heights = this.#measureRows();
    super._render();
    this.#expectHeights(heights);
    Object.assign(this.#scroller ?? {}, { scrollLeft, scrollTop });
  }

  override onDetachFromDom(): void {
    this.#expectHeights(this.#measureRows());
    super.onDetachFromDom();
  }

  get #scroller(): HTMLElement | undefined {
    return this.$('.data-table__scroll').get(0);
  }

  get #tableRows(): HTMLElement[] {
    return this.$('.data-table__body > tr').get();
  }

  /** Nothing to measure if the user hasn't scrolled. */
  #measureRows(): number[] {
    return this.#scroller?.scrollTop ? this.#tableRows.map((row) => row.getBoundingClientRect().height) : [];
  }

  /** The browser only lays out rows in view. For the same place to be in view again, the others need the heights they had. */
  #expectHeights(heights: number[]): void {
    for (const [index, row] of this.#tableRows.slice(0, heights.length).entries()) {
      if (heights[index]) row.style.containIntrinsicBlockSize = `auto ${heights[index]}px`;
    }
  }
}

function isSame(column: Column, other?: Column): boolean {
  return column.name === other?.name && column.table === other.table && column.label === other.label;
}
