import { LatestLoad } from '../../framework/utils/latest-load';
import type { FiltersDef, ReportSource } from './report-source';
import type { Column, TableAnswer } from './report-table-data';

export interface Order {
  column: Column;
  direction: 'asc' | 'desc';
}

/** The criteria for loading rows. */
export interface RowsQuery {
  order?: Order;
  conditions?: FiltersDef;
}

type FetchRows = (query: RowsQuery, offset: number) => Promise<TableAnswer>;

/**
 * The rows of a report, with the sort order and filters that they were loaded with. The next rows load with the same
 * ones. A failed load changes nothing.
 */
export class ReportRows {
  answer: TableAnswer = {};
  #query?: RowsQuery;
  readonly #source: ReportSource;
  readonly #fetch: FetchRows;
  readonly #loads = new LatestLoad();

  constructor(source: ReportSource, fetch: FetchRows) {
    this.#source = source;
    this.#fetch = fetch;
  }

  get order(): Order | undefined {
    return this.#query?.order;
  }

  get isLoading(): boolean {
    return this.#loads.isRunning;
  }

  /** Loads the first rows in a sort order. */
  async load(order?: Order): Promise<TableAnswer | undefined> {
    const found = await this.#loads.run(async () => {
      await this.#source.load();
      const query = { order, conditions: this.#source.filtersDef };
      return { query, answer: await this.#fetch(query, 0) };
    });
    if (!found) return undefined;
    this.#query = found.query;
    this.answer = found.answer;
    return found.answer;
  }

  /** Loads the next rows, adds them to the others and returns them. */
  async loadMore(): Promise<NonNullable<TableAnswer['records']>> {
    const query = this.#query;
    const { records = [], nextOffset = 0 } = this.answer;
    if (this.isLoading || !query) return [];
    const page = await this.#loads.run(() => this.#fetch(query, nextOffset));
    if (!page?.records?.length) return [];
    this.answer = { ...page, records: [...records, ...page.records] };
    return page.records;
  }

  /** Cancels the current load. Returns true if there was one. */
  giveUp(): boolean {
    const { isLoading } = this;
    this.#loads.drop();
    return isLoading;
  }
}
