import { isEmpty, omitBy } from 'lodash-es';
import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { lastState } from '../../app/utils/last-state';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { ConditionChange, RuntimeCondition } from '../../views/filter-editors/runtime-filters-view';
import { findModule, getFieldDef } from './group-filters';

/** A filter of a report. */
export interface ReportCondition {
  name?: string;
  /** 1 if users may change the operator and value. */
  runtime?: unknown;
  qualifier_name?: string;
  input_name0?: unknown;
  [member: string]: unknown;
}

/** The filters of a report by number, and the operator that combines them. */
export interface FiltersDef {
  Filter_1?: Record<string, unknown>;
}

/** The definition of a report from the server. */
export interface ReportDefinition {
  reportDef?: {
    filters_def?: FiltersDef;
    module?: string;
    display_columns?: { name?: string; label?: string }[];
  };
  /** The label keys of the operators, by field type and operator. */
  runtimeOperators?: Record<string, Record<string, string>>;
  users?: Record<string, string>;
}

/** The state in which the user left the report. The app only uses the filters. */
interface KeptState {
  filtersDef?: FiltersDef;
  [member: string]: unknown;
}

const STATE_NAME = 'report-dashlet-selected-view';
const PLATFORM = { platform: 'base' };

/** Returns the filters that users may change, in order. */
export function getRuntimeFilters({ Filter_1 = {} }: FiltersDef = {}): ReportCondition[] {
  const { operator: _joint, ...conditions } = Filter_1;
  return Object.values(conditions)
    .map(membersOf)
    .filter(({ runtime }) => runtime === 1);
}

/**
 * Loads a saved report and the filters that the user selected for it. The server stores these filters, and the device
 * keeps a copy for offline use.
 */
export class ReportSource {
  definition?: ReportDefinition;
  /** Whether the server stores the user's filters. */
  canKeepChoices = false;
  readonly #settings: DashletSettings;
  #loading?: Promise<void>;
  #changeCount = 0;

  constructor(settings: DashletSettings) {
    this.#settings = settings;
  }

  get id(): string {
    return String(this.#settings.reportId ?? '');
  }

  /** Loads the definition and filters of the report, once until the next `reset`. What couldn't be loaded is still to come. */
  async load(): Promise<void> {
    if (!isOnline()) return;
    this.#loading ??= this.#load();
    await this.#loading;
  }

  reset(): void {
    this.#loading = undefined;
  }

  /** Ignores failed requests. The filters that are already known then stay in use. */
  async #load(): Promise<void> {
    const fetchStates = async () => {
      const changesBefore = this.#changeCount;
      const states = await lastState.fetch(PLATFORM);
      // Filters that the user changed in the meantime are newer.
      if (this.#changeCount === changesBefore) this.#keep(states);
    };
    const fetchDefinition = async () => {
      const url = app.api.buildURL('Reports', 'filter', { id: this.id });
      this.definition = membersOf(await app.data.syncAsync({ loader: { method: 'read', url } }));
    };
    const goOnAfter = (text: string) => (error: unknown) => {
      logError(text, error);
      this.reset();
    };
    await Promise.all([
      this.hasRuntimeFilters && fetchStates().catch(goOnAfter('Failed to fetch last_state')),
      fetchDefinition().catch(goOnAfter('Failed to fetch filters definitions')),
    ]);
  }

  get #ownFilters(): FiltersDef | undefined {
    const { filtersDef } = this.#settings;
    return filtersDef ? membersOf(filtersDef) : undefined;
  }

  get hasRuntimeFilters(): boolean {
    return getRuntimeFilters(this.#ownFilters).length > 0;
  }

  get #stateKey(): string {
    const { module, uniqueStateId } = this.#settings;
    const id = [module, this.id, app.user.id, uniqueStateId].join(':');
    return app.user.lastState.buildKey(STATE_NAME, 'record', id) ?? '';
  }

  /** The state in which the user left the report, including their filters. */
  get state(): KeptState | undefined {
    if (!this.hasRuntimeFilters) return undefined;
    const store = app.settingsStore.Stores.LAST_STATE;
    const state = app.settingsStore.getSetting({ store, name: this.#stateKey });
    return state ? { ...membersOf(state) } : undefined;
  }

  /** The current filters: the user's, otherwise the dashlet's, otherwise the report's. */
  get filtersDef(): FiltersDef | undefined {
    return this.state?.filtersDef ?? this.#ownFilters ?? this.definition?.reportDef?.filters_def;
  }

  /** Returns the filters that the user may change, with their fields. */
  describeConditions(): RuntimeCondition[] {
    const { module, display_columns: columns = [] } = this.definition?.reportDef ?? {};
    return getRuntimeFilters(this.filtersDef).map(({ name = '', table_key, qualifier_name, input_name0 }) => {
      const place = { name, table_key: String(table_key || 'self') };
      const report = { module: module ?? this.#settings.module };
      const owner = findModule(place, report);
      const field = getFieldDef(place, report) ?? { name };
      const column = table_key === 'self' ? columns.find((each) => each.name === name) : undefined;
      const label = column?.label || app.lang.get(field.vname ?? name, owner);
      return { label, field, module: owner, operator: qualifier_name, value: input_name0 };
    });
  }

  /** Changes the operators and values of the filters that the user may change. All others stay the same. */
  async changeConditions(changes: ConditionChange[]): Promise<void> {
    const filtersDef = structuredClone(this.filtersDef) ?? {};
    for (const [index, condition] of getRuntimeFilters(filtersDef).entries()) {
      const { operator, value } = changes[index] ?? {};
      Object.assign(condition, { qualifier_name: operator, input_name0: value });
    }
    const values = { [this.#stateKey]: { ...this.state, filtersDef } };
    this.#changeCount += 1;
    this.#keep(await lastState.save(PLATFORM, { values }));
  }

  #keep(states: unknown): void {
    const all = membersOf(states);
    this.canKeepChoices = !isEmpty(all);
    const ofReports = omitBy(all, (_state, key) => !key.includes(STATE_NAME));
    app.settingsStore.setSetting({ store: app.settingsStore.Stores.LAST_STATE, name: ofReports });
  }
}
