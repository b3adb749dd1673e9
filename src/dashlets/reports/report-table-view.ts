/*
 * Shows the rows of a report as a table that the user can sort, extend and fold. A load waits for
 * the source's filters, requests rows in the current order and stores the response in `#answer`,
 * from which the getters for the template derive cells, groups and counts. A tap on a header sets
 * `#order` and loads again, while further rows are appended to the table that is already drawn.
 * Both kinds of loading share `#loads`.
 */
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { LatestLoad } from '../../framework/utils/latest-load';
import { membersOf } from '../../framework/utils/members';
import { DashletView, type DashletViewOptions } from '../base/dashlet-view';
import type { ReportSource } from './report-source';
import {
  type Column,
  createColumns,
  findCellIndex,
  findMetaColumn,
  getMetaColumns,
  readGroups,
  type TableAnswer,
  type TableGroup,
} from './report-table-data';
import { tableSettingsStore } from './table-settings-store';

export interface ReportViewOptions extends DashletViewOptions {
  source: ReportSource;
}

interface Order {
  column: Column;
  direction: 'asc' | 'desc';
}

/** A column as the template shows it. */
interface ShownColumn extends Column {
  /**
   * The index into each row of the response, or -1 if its header lacks the column. The cell then
   * stays empty.
   */
  cell: number;
  /** As a screen reader is told. */
  sorting?: 'ascending' | 'descending';
}

const SORTING = { asc: 'ascending', desc: 'descending' } as const;

/** The rows of a report. The user chooses the columns, and sorts by tapping them. */
export class ReportTableView extends DashletView {
  declare options: ReportViewOptions;
  override className = 'dashlet report-table';
  override template = 'report-table';
  columns: Column[] = [];
  #answer?: TableAnswer;
  /**
   * Unset until the first request or a tap on a header. `#fetch` sends it, and `shownColumns`
   * marks the sorted column by it.
   */
  #order?: Order;
  readonly #loads = new LatestLoad();

  /**
   * Handlers in `own` come last, so they replace those here that have the same event and selector.
   */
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
  }

  #readColumns(): Column[] {
    return tableSettingsStore.get(this.meta.id) ?? createColumns(this.settings);
  }

  /** The user has chosen other columns, or wants the first order back. */
  updateColumns({ isReset = false } = {}): void {
    this.columns = this.#readColumns();
    // Without an order, the next `#fetch` sorts by the first column again, descending.
    if (isReset) this.#order = undefined;
    this.render();
  }

  // What the template shows

  get shownColumns(): ShownColumn[] {
    const { column: sorted, direction } = this.#order ?? {};
    return this.columns
      .filter(({ isHidden }) => !isHidden)
      .map((column) => ({
        ...column,
        label: app.lang.get(column.label, column.module),
        cell: findCellIndex(this.#answer ?? {}, column, this.settings),
        sorting: isSame(column, sorted) ? SORTING[direction ?? 'asc'] : undefined,
      }));
  }

  get groups(): TableGroup[] {
    return readGroups(this.#answer ?? {}).map((group) => ({
      ...group,
      parts: group.parts.map((part) => ({ ...part, markup: this.#writeRows(part.rows) })),
    }));
  }

  /** The same markup for rows that are drawn with the table and for those that follow. */
  #writeRows(rows: TableGroup['parts'][number]['rows']): string {
    const columns = this.shownColumns;
    const cells = rows.map((row) =>
      columns.map(({ cell, type, module, isFreezed, label }) => {
        // A cell can be plain text or an object with a value and the id of a record to link to.
        // Text such as 'New' has no members, so `value` falls back to the text itself.
        const given = row[cell];
        const { value = given, id } = typeof given === 'object' ? membersOf(given) : {};
        const isFlag = type === 'bool';
        return {
          isFreezed,
          isFlag,
          label,
          isOn: isFlag && value === true,
          text: isFlag ? '' : String(value ?? ''),
          link: id && `#${module}/${encodeURIComponent(String(id))}`,
        };
      }),
    );
    return app.template.render('report-table-rows', { rows: cells });
  }

  get grandTotal(): string {
    const [total] = this.#answer?.grandTotal ?? [];
    return total ? `${app.lang.get(total.vname ?? '', total.module)}: ${total.value}` : '';
  }

  get hasMore(): boolean {
    // With 50 rows in total and 20 loaded, there are more. A response without a total counts as
    // complete.
    const { totalCount = 0, records = [] } = this.#answer ?? {};
    return totalCount > records.length;
  }

  get count(): string {
    const { reportType, records = [], totalCount } = this.#answer ?? {};
    return reportType === 'tabular' ? `${records.length} ${app.lang.get('LBL_OF')} ${totalCount}` : '';
  }

  // Loading

  /** A load that fails leaves the rows that are there. */
  override async loadData(): Promise<void> {
    if (!this.#answer) this.showNotice('loading');
    try {
      const answer = await this.#loads.run(() => this.#fetch(0));
      // The view may have been disposed of while the request ran, and must not be drawn then.
      if (!answer || this.disposed) return;
      this.#answer = answer;
      this.render();
      // Counts groups instead of `records`, because a detailed summary has its rows inside
      // `groups`.
      this.showNotice(readGroups(answer).length > 0 ? undefined : 'empty');
    } catch (error) {
      if (this.#answer) logError('Failed to load the table of a report: ', error);
      else this.showFailure(error);
    }
  }

  async #loadMore(): Promise<void> {
    const { records = [], nextOffset = 0 } = this.#answer ?? {};
    // A second tap would otherwise request the same offset again.
    if (this.#loads.isRunning) return;
    try {
      const page = await this.#loads.run(() => this.#fetch(nextOffset));
      if (!page?.records?.length || this.disposed) return;
      // The new page supplies the next offset and total. This has to come before the drawing
      // below, since both the cell positions and the footer are read from `#answer`.
      this.#answer = { ...page, records: [...records, ...page.records] };
      this.$('.data-table__body').last().append(this.#writeRows(page.records));
      this.$('.report-table__footer').replaceWith(app.template.render('report-table-footer', this));
    } catch (error) {
      logError('Failed to load more rows of a report: ', error);
    }
  }

  async #fetch(offset: number): Promise<TableAnswer> {
    const { source } = this.options;
    // The filters may come from what this loads, so they are read only afterwards.
    await source.load();
    const [first] = this.columns;
    if (first) this.#order ??= { column: first, direction: 'desc' };
    // Summaries are requested without an offset and take their order under another name.
    const isSummary = this.settings.reportType === 'summary';
    const { filtersDef } = source;
    return this.apiCall('create', app.api.buildURL('Reports', 'retrieveSavedReportsRecords'), {
      reportType: this.settings.reportType,
      maxNum: app.config.fetchLimit.reportDashlet,
      offset: isSummary ? null : offset,
      record: source.id,
      // Where the conditions couldn't be had, those of the report hold: never none at all.
      use_saved_filters: !filtersDef,
      filtersDef,
      [isSummary ? 'summaryOrderBy' : 'orderBy']: this.#writeOrder(),
    });
  }

  #writeOrder(): object[] {
    if (!this.#order) return [];
    const { column, direction } = this.#order;
    // A column doesn't hold its functions, so they are looked up in the settings. For the sum of
    // an amount this finds 'sum', which tells it apart from the average of the same field.
    const { group_function, column_function } = findMetaColumn(getMetaColumns(this.settings), column) ?? {};
    const sort_dir = direction === 'desc' ? 'd' : 'a';
    return [{ name: column.name, sort_dir, table_key: column.table, group_function, column_function }];
  }

  // Taps

  #onHeaderClick({ currentTarget }: JQuery.ClickEvent): void {
    // The index counts visible columns only, so this must filter exactly as `shownColumns` does.
    const column = this.columns.filter(({ isHidden }) => !isHidden)[Number(currentTarget.dataset.index)];
    if (!column) return;
    // The first tap on a column sorts ascending and the next one descending. The initial order is
    // descending, so a tap on that column turns it to ascending.
    const isAscending = isSame(column, this.#order?.column) && this.#order?.direction === 'asc';
    this.#order = { column, direction: isAscending ? 'desc' : 'asc' };
    this.loadData();
  }

  #onGroupClick({ currentTarget }: JQuery.ClickEvent): void {
    setCollapsed([currentTarget], currentTarget.ariaExpanded === 'true');
  }

  /** Folds all groups, or opens them. */
  toggleAll(isCollapsed: boolean): void {
    setCollapsed(this.$('.data-table__group').get(), isCollapsed);
  }

  override abortActiveRequests(): boolean {
    this.#loads.drop();
    return super.abortActiveRequests();
  }

  /** The reader stays where they are in the table. */
  protected override _render(): void {
    // Read before the table is drawn again, then applied to the new element. On the first drawing
    // there is no element yet, so both positions are 0.
    const { scrollLeft = 0, scrollTop = 0 } = this.$('.data-table__scroll').get(0) ?? {};
    super._render();
    Object.assign(this.$('.data-table__scroll').get(0) ?? {}, { scrollLeft, scrollTop });
  }
}

/**
 * The label counts too, because the sum and average of a field share name and table. Without
 * another column the names differ, so the result is false.
 */
function isSame(column: Column, other?: Column): boolean {
  return column.name === other?.name && column.table === other.table && column.label === other.label;
}

function setCollapsed(titles: HTMLElement[], isCollapsed: boolean): void {
  for (const title of titles) {
    title.ariaExpanded = String(!isCollapsed);
    // The second argument sets the class instead of flipping it, so groups in mixed states all end
    // up alike.
    title.nextElementSibling?.classList.toggle('data-table--collapsed', isCollapsed);
  }
}
