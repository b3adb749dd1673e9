import { compact, difference, union } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { checkConnection, isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { InnerListView } from '../list/inner-list-view';
import { getCellText } from './cell-text';
import { writeCsv } from './csv';
import { coverSelection, readExisting, SESSION_ENDED } from './read-records';

const ALERT = 'export_csv_all';
const TYPE = 'text/csv;charset=utf-8;';

/** Exports the selected records as a table with the columns of the list, and ends the selection. */
export async function exportSelected(list: InnerListView, selected: BeanCollection): Promise<void> {
  const isRestMissing = isIncomplete(list, selected);
  if (isRestMissing && !checkConnection(ALERT)) return;
  let records = selected.models;
  try {
    const fields = isRestMissing ? union(list.getFullFieldList(), getNames(list)) : ['id'];
    if (isOnline()) {
      await coverSelection(async () => {
        const existing = await readExisting(selected, fields);
        records = isRestMissing ? existing : existing.flatMap(({ id }) => selected.get(id) ?? []);
      });
    }
  } catch (error) {
    const reason = takeFailureText();
    if (membersOf(error).code === SESSION_ENDED) return;
    // Keep the selection, so that the user can try again. Without an answer, the list still has all that it shows.
    if (isRestMissing) {
      showFailure('LBL_ERR_EXPORT_ALL', reason);
      return;
    }
  }
  if (selected.length && !records.length) {
    const messages = app.lang.get('LBL_MOBILE_SELECTION_GONE');
    app.alert.show(ALERT, { level: 'warning', messages, autoClose: true });
    list.trigger('multiselect:list:reload');
    return;
  }
  const content = new Blob([toTable(list, records)], { type: TYPE });
  try {
    await openTable(`${selected.module}-${Date.now()}.csv`, content);
  } catch {
    showFailure('LBL_ERR_EXPORTING_CSV');
    return;
  }
  const count = selected.length - records.length;
  list.trigger(count ? 'multiselect:list:reload' : 'multiselect:toggle', false);
  if (!count) return;
  const messages = app.lang.get('LBL_MOBILE_EXPORT_LACKS', undefined, { count });
  app.alert.show(ALERT, { level: 'warning', messages, autoClose: false, closeable: true });
}

const getNames = (list: InnerListView) => list.displayFields.flatMap(({ name }) => name ?? []);

/** "Select all" only loads the fields that the actions need. */
function isIncomplete(list: InnerListView, { fields }: BeanCollection): boolean {
  return Boolean(fields) && difference(getNames(list), fields ?? []).length > 0;
}

function toTable({ displayFields, module = '' }: InnerListView, records: TarvoBean[]): string {
  const labels = displayFields.map((field) => {
    const { name = '', label } = field;
    return getFieldLabel({ name, vname: app.metadata.getField({ module, name })?.vname, label }, module);
  });
  const rows = records.map((record) => displayFields.map((field) => getCellText(record, field)));
  return writeCsv(labels, rows);
}

/** On a phone, shows the table and lets the user share it. In a browser, downloads it. */
async function openTable(filename: string, content: Blob): Promise<void> {
  const file = app.isNative
    ? await app.localFileStore.saveFile({ fileName: filename, content, useCacheFolder: true })
    : undefined;
  await app.deviceServices.openDoc([
    {
      'Export Document': {
        filename: file?.name ?? filename,
        file_mime_type: 'text/csv',
        fsEntry: file ?? content,
        deleteOnClose: true,
        fieldName: '',
      },
    },
  ]);
}

function showFailure(label: string, reason?: string): void {
  const messages = compact([app.lang.get(label), reason]);
  app.alert.show(ALERT, { level: 'error', messages, autoClose: false, closeable: true });
}
