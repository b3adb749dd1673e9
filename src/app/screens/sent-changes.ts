import { debounce, throttle } from 'lodash-es';
import { app } from '../../framework/app';
import { Model } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isForSeries, type LogRow, listIds, SyncActions } from '../../offline/sql/log-row';
import { logError } from '../logger';
import { reloadLayouts } from './layout-loading';
import type { ScreenLayout } from './screen-layout';

/** How often screens load again while many changes are sent, in milliseconds. */
const PAUSE = 3000;

/**
 * Lets the lists and records on show load again after a waiting change has reached the server. It calculates values from the
 * change, such as the amount of a deal from its line items, counts related records, and creates the events of a series.
 * `dependents` are the modules whose records have changed along.
 *
 * Dashboards and the calendar load by themselves, because they can also be a part of another screen.
 */
export function followSentChanges(): (tx: LogRow, dependents: string[]) => void {
  const load = throttle(() => void reloadLayouts(listOutdated()).catch(logError), PAUSE);
  const sent = new Set<string>();
  // Lists of the changed records show them already. The server may have another order, or more records.
  const loadLists = debounce(() => {
    app.controller.layoutManager.invalidateLayouts({
      list: { modules: [...sent], loadParams: { isReadAgain: true } },
    });
    sent.clear();
    load();
  }, PAUSE);
  return (tx, dependents) => {
    const { layoutManager } = app.controller;
    const { _tx_action: action, _tx_bean_module: module, _tx_bean_id: id } = tx;
    // Hidden screens load when they are shown again.
    layoutManager.invalidateLayouts({
      detail: { modelIds: listIds(tx), loadParams: { partialLoad: true } },
    });
    // The device knew only one event of the series.
    const modules = isForSeries(tx) ? [module, ...dependents] : dependents;
    // The server completes a new record, for example with its number and the organiser of a meeting.
    const items = action === SyncActions.CREATE ? [{ module, modelId: id }] : [];
    // Processes show records as the server has them.
    const detail = { modules: [...modules, 'zulo_Inbox'], items, relatedTo: new Model({ id }) };
    layoutManager.invalidateLayouts({ list: { modules }, detail });
    for (const layout of listOpen()) if (lacksTotal(layout.model)) layout.needLoadParams = true;
    if (listOutdated().length) load();
    sent.add(module);
    loadLists();
  };
}

/** The screens on show, and those below others. */
function listOpen(): ScreenLayout[] {
  return app.controller.layoutManager.getLayouts({ withCovered: true });
}

function listOutdated(): ScreenLayout[] {
  return listOpen().filter(isOutdated);
}

function isOutdated({ needLoadParams, options }: ScreenLayout): boolean {
  return Boolean(needLoadParams) && ['list', 'detail'].includes(options.baseType ?? '');
}

/** Only the server can calculate it, and the device has told so. */
function lacksTotal(record?: TarvoBean): boolean {
  return Object.entries(record?.attributes ?? {}).some(
    ([name, value]) => value === null && record?.getFieldDefinition(name)?.calculated,
  );
}
