import { logError } from '../../app/logger';
import { loadLayouts } from '../../app/screens/layout-loading';
import { app } from '../../framework/app';
import type { AppEvents } from '../../framework/event-hub';
import { isForSeries } from '../sql/log-row';

/**
 * The server has created, changed or deleted all events of a series, but the device knew only one of them. The calendar
 * reloads after every change.
 */
export function reloadSeries({ tx }: AppEvents['offline:tx:success'][0]): void {
  if (!isForSeries(tx)) return;
  const { layoutManager } = app.controller;
  const modules = [tx._tx_bean_module];
  layoutManager.invalidateLayouts({ list: { modules }, detail: { modules } });
  const root = layoutManager.getRootLayout();
  if (root?.getDefinition().baseType === 'list') loadLayouts([root]).catch(logError);
}
