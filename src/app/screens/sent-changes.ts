import { throttle } from 'lodash-es';
import { app } from '../../framework/app';
import { Model } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LogRow } from '../../offline/sql/log-row';
import { logError } from '../logger';
import { loadLayouts } from './layout-loading';
import type { ScreenLayout } from './screen-layout';

/** How often screens load again while many changes are sent, in milliseconds. */
const PAUSE = 3000;

/**
 * Lets screens show what the server has calculated from waiting changes that have reached it, such as the amount of a deal
 * from its line items. `modules` are those whose records have changed along.
 */
export function followSentChanges(): (tx: LogRow, modules: string[]) => void {
  const load = throttle(() => void loadLayouts(listOutdated()).catch(logError), PAUSE);
  return ({ _tx_bean_id: id }, modules) => {
    const { layoutManager } = app.controller;
    // Hidden screens load when they are shown again.
    const detail = { modules, relatedTo: new Model({ id }) };
    layoutManager.invalidateLayouts({ list: { modules }, detail });
    for (const layout of listOpen()) if (lacksTotal(layout.model)) layout.needLoadParams = true;
    if (listOutdated().length) load();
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
  return needLoadParams === true && ['list', 'detail'].includes(options.baseType ?? '');
}

/** Only the server can calculate it, and the device has told so. */
function lacksTotal(record?: TarvoBean): boolean {
  return Object.entries(record?.attributes ?? {}).some(
    ([name, value]) => value === null && record?.getFieldDefinition(name)?.calculated,
  );
}
