import { app } from '../../../framework/app';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { getRecordName } from '../../../framework/records/record-names';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { InnerListView } from '../inner-list-view';
import type { Cell } from './cell-writer';
import { getRecordBadge, type RecordBadge } from './record-badge';

/** The fields of an item, as its provider names them. */
export interface ItemFields {
  panelMain?: ViewField[][];
  panelSidebar?: ViewField[][];
  titleField?: ViewField;
  additionalFields?: ViewField[] | null;
  showLabel?: boolean;
  /** A value of the link between the record and the one that the list belongs to. */
  relationshipField?: ViewField;
  /** The field by which the list is sorted, where the item doesn't show it anyway. */
  sortBy?: ViewField | null;
}

interface LabelledCell extends Cell {
  label?: string;
}

/** What stands where in an item. Empty rows are left out. */
export interface ItemContent {
  badge?: RecordBadge;
  title: string;
  /** Draws the title, where its field does more than write. */
  titlePart?: Cell['text'];
  isTitleErased?: boolean;
  lines: LabelledCell[][];
  side: LabelledCell[][];
}

/** Writes the values of an item. The first field is its title; a record without one goes by its name. */
export function getItemContent(record: TarvoBean, list: InnerListView, fields: ItemFields): ItemContent {
  const { titleField = {}, additionalFields, panelSidebar = [], relationshipField, sortBy } = fields;
  const [[title = {}] = [], ...rows] = fields.panelMain ?? [[titleField], additionalFields ?? []];
  const writeRow = (row: ViewField[], hasLabels = false): LabelledCell[] =>
    row.flatMap((field) => {
      const cell = list.cells.write(field, record);
      return cell ? [hasLabels ? { ...cell, label: getLabel(field, record.module) } : cell] : [];
    });
  const extra = [relationshipField, sortBy].flatMap((field) => (field ? writeRow([field], true) : []));
  const lines = [...rows.map((row) => writeRow(row, fields.showLabel)), extra];
  const [titleCell] = writeRow([title]);
  const isWritten = !titleCell || typeof titleCell.text === 'string';
  const name = (isWritten && String(titleCell?.text ?? '')) || getRecordName(record) || list.moduleSingular;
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
