import { isEqual } from 'lodash-es';
import { app } from '../../framework/app';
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

type Rows = NonNullable<TableAnswer['records']>;

/** Without a count, fetches one page. */
type FetchRows = (query: RowsQuery, offset: number, count?: number) => Promise<TableAnswer>;

/**
 * The rows of a report, with the sort order and filters that they were loaded with. The next rows load with the same
 * ones. A failed load changes nothing.
 */
export class ReportRows {
  answer: TableAnswer = {};
  /** The order that the user has chosen. The rows may still be on their way. */
  chosenOrder?: Order;
  #query?: RowsQuery;
  readonly #source: ReportSource;
  readonly #fetch: FetchRows;
  readonly #loads = new LatestLoad();

  constructor(source: ReportSource, fetch: FetchRows) {
    this.#source = source;
    this.#fetch = fetch;
  }

  /** The order of the rows that are there. */
  get order(): Order | undefined {
    return this.#query?.order;
  }

  get isLoading(): boolean {
    return this.#loads.isRunning;
  }

  /** Loads the first rows in a sort order, or again as many as there are, so that the user keeps their place. */
  async load(order?: Order): Promise<TableAnswer | undefined> {
    this.chosenOrder = order;
    const load = async () => {
      await this.#source.load();
      const query = { order, conditions: this.#source.filtersDef };
      const { length = 0 } = this.answer.records ?? [];
      const isKept = length > app.config.fetchLimit.reportDashlet && isEqual(query, this.#query);
      return { query, answer: await this.#fetch(query, 0, isKept ? length : undefined) };
    };
    const found = await this.#loads.run(load).catch((error) => {
      this.chosenOrder = this.order;
      throw error;
    });
    if (!found) return undefined;
    this.#query = found.query;
    this.answer = found.answer;
    return found.answer;
  }

  /** Loads the next rows, adds them to the others and returns them. Returns nothing if it has replaced all rows. */
  async loadMore(): Promise<Rows | undefined> {
    const query = this.#query;
    const { records = [], totalCount, nextOffset = records.length } = this.answer;
    if (this.isLoading || !query) return [];
    const size = app.config.fetchLimit.reportDashlet;
    const found = await this.#loads.run(async () => {
      // The page starts with the last row, which shows whether rows have moved.
      const page = await this.#fetch(query, nextOffset - 1, size + 1);
      const [last, ...added] = page.records ?? [];
      if (page.totalCount === totalCount && isEqual(last, records.at(-1))) return { page, added };
      // Colleagues have added, deleted or changed records, so the page may skip or repeat some.
      return { page: await this.#fetch(query, 0, nextOffset + size) };
    });
    if (!found) return [];
    const { page, added } = found;
    if (!added) this.answer = page;
    else if (added.length) this.answer = { ...page, records: [...records, ...added] };
    return added;
  }

  /** Cancels the current load. Returns true if there was one. */
  giveUp(): boolean {
    const { isLoading } = this;
    this.#loads.drop();
    return isLoading;
  }
}
