import { debounce, throttle } from 'lodash-es';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isForSeries, type LogRow, listIds } from '../../offline/sql/log-row';
import { logError } from '../logger';
import { reloadLayouts } from './layout-loading';
import type { ScreenLayout } from './screen-layout';

/** How often screens load again while many changes are sent, in milliseconds. */
const PAUSE = 3000;

/**
 * Lets the lists and records on show load again after a waiting change has reached the server. It calculates values from the
 * change, such as the amount of a deal from its line items, counts related records, and creates the events of a series.
 *
 * Dashboards and the calendar load by themselves, because they can also be a part of another screen.
 */
export function followSentChanges(): (sent: { tx: LogRow }) => void {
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
  return ({ tx }) => {
    const { _tx_bean_module: module, _tx_bean_id: id } = tx;
    // The device knew only one event of the series.
    if (isForSeries(tx)) app.controller.layoutManager.noteChange({ module });
    app.controller.layoutManager.noteChange({
      module,
      record: { id, attributes: { ...listIds(tx) } },
      kind: 'sent',
    });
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
