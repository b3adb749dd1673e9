import { app } from '../../../framework/app';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { getRecordName } from '../../../framework/records/record-names';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { InnerListView } from '../inner-list-view';
import type { Cell } from './cell-writer';
import { getRecordBadge, type RecordBadge } from './record-badge';

/** The fields of an item, chosen by its provider. */
export interface ItemFields {
  panelMain?: ViewField[][];
  panelSidebar?: ViewField[][];
  titleField?: ViewField;
  additionalFields?: ViewField[] | null;
  showLabel?: boolean;
  /** A field of the relationship between the record and the list's parent record. */
  relationshipField?: ViewField;
  /** The field that the list is sorted by, if the item doesn't already show it. */
  sortBy?: ViewField | null;
}

interface LabelledCell extends Cell {
  label?: string;
}

/** The content of an item by position, without empty rows. */
export interface ItemContent {
  badge?: RecordBadge;
  title: string;
  /** Renders the title if its field does more than format text. */
  titlePart?: Cell['text'];
  isTitleErased?: boolean;
  lines: LabelledCell[][];
  side: LabelledCell[][];
}

/** Formats the values of an item. The first field is the title. If it is empty, the record's name is used. */
export function getItemContent(record: TarvoBean, list: InnerListView, fields: ItemFields): ItemContent {
  const { titleField = {}, additionalFields, panelSidebar = [], relationshipField, sortBy } = fields;
  const [[title = {}] = [], ...rows] = fields.panelMain ?? [[titleField], additionalFields ?? []];
  const writeRow = (row: ViewField[], hasLabels = false): LabelledCell[] =>
    row.flatMap((field) => {
      const cell = list.cells.write(field, record);
      if (!cell) return [];
      // The text of a yes/no value begins with its label.
      const isLabelled = hasLabels && cell.type !== 'bool';
      return [isLabelled ? { ...cell, label: getLabel(field, record.module) } : cell];
    });
  const extra = [relationshipField, sortBy].flatMap((field) => (field ? writeRow([field], true) : []));
  const lines = [...rows.map((row) => writeRow(row, fields.showLabel)), extra];
  const titleCell = list.cells.write(title, record);
  const isWritten = !titleCell || typeof titleCell.text === 'string';
  const writtenName = (isWritten && String(titleCell?.text ?? '')) || getRecordName(record);
  // A list can have records of several modules.
  const name = writtenName || app.lang.getModuleName(record.module);
  return {
    badge: titleCell?.isErased ? undefined : getRecordBadge(record, name),
    title: name,
    titlePart: isWritten ? undefined : titleCell.text,
    isTitleErased: titleCell?.isErased,
    lines: lines.filter((row) => row.length),
    side: panelSidebar.map((row) => writeRow(row)).filter((row) => row.length),
  };
}

function getLabel({ label, name = '' }: ViewField, module: string): string {
  return label === false ? '' : app.lang.get(label ?? name, module);
}
