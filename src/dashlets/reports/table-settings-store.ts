import { app } from '../../framework/app';
import type { Column } from './report-table-data';

const getPlace = (name: string) => ({ store: app.settingsStore.Stores.TABLES_SETTINGS, name });

/** Stores the columns that the user selected for the table of a report, by dashlet. */
export const tableSettingsStore = {
  get(dashletId: string): Column[] | undefined {
    const columns = app.settingsStore.getSetting(getPlace(dashletId));
    return Array.isArray(columns) ? columns : undefined;
  },

  save(columns: Column[], dashletId: string): void {
    app.settingsStore.setSetting({ ...getPlace(dashletId), value: columns });
  },
};
