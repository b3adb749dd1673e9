import { app } from '../../framework/app';

const SETTING = 'offline:bulkload:driver:allowCellular';

/** Only a phone can detect its type of connection. */
export function hasCellularChoice(): boolean {
  return app.isNative || app.config.scheme === 'e2e';
}

export function isCellularAllowed(): boolean {
  return Boolean(app.loginManager.getSetting(SETTING));
}

export function toggleCellular(): void {
  app.loginManager.setSetting(SETTING, !isCellularAllowed());
}
