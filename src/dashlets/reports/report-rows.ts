import { isEqual } from 'lodash-es';
import { LatestLoad } from '../../framework/utils/latest-load';
import type { FiltersDef, ReportSource } from './report-source';
import type { Column, TableAnswer } from './report-table-data';

export interface Order {
  column: Column;
  direction: 'asc' | 'desc';
}

/** What rows are asked for by. */
export interface RowsQuery {
  order?: Order;
  conditions?: FiltersDef;
}

type FetchRows = (query: RowsQuery, offset: number) => Promise<TableAnswer>;

/**
 * The rows of a report, with the order and the conditions for which they came: the next ones are asked for by the same.
 * A load that fails changes nothing.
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

  /** The conditions for which the rows came still hold. */
  get isCurrent(): boolean {
    return this.#query !== undefined && isEqual(this.#query.conditions, this.#source.filtersDef);
  }

  /** Asks for the first rows by an order. True when they have come. */
  async load(order?: Order): Promise<boolean> {
    const found = await this.#loads.run(async () => {
      await this.#source.load();
      const query = { order, conditions: this.#source.filtersDef };
      return { query, answer: await this.#fetch(query, 0) };
    });
    if (!found) return false;
    this.#query = found.query;
    this.answer = found.answer;
    return true;
  }

  /** Adds the next rows, and gives them. */
  async loadMore(): Promise<NonNullable<TableAnswer['records']>> {
    const query = this.#query;
    const { records = [], nextOffset = 0 } = this.answer;
    if (this.isLoading || !query) return [];
    const page = await this.#loads.run(() => this.#fetch(query, nextOffset));
    if (!page?.records?.length) return [];
    this.answer = { ...page, records: [...records, ...page.records] };
    return page.records;
  }

  /** Nobody waits for rows any more. True when some were on their way. */
  giveUp(): boolean {
    const { isLoading } = this;
    this.#loads.drop();
    return isLoading;
  }
}
