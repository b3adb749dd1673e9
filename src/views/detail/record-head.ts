import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { getRecordName, isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import type { Cell, CellWriter } from '../list/item-data/cell-writer';
import { getRecordBadge, type RecordBadge } from '../list/item-data/record-badge';
import { PANELS_KEYS } from '../list/list-layout';

/** The most important facts about a record. */
export interface RecordHead {
  module: string;
  name: string;
  /** In a smaller font, to leave room for the record's fields. */
  isNameLong: boolean;
  isNameErased: boolean;
  /** A tap on the name opens the edit screen. */
  isEditable: boolean;
  isEscalated: boolean;
  badge?: RecordBadge;
  line: Cell[];
}

/** The fields below the name in the module's list. They are the most useful ones. */
export function getHeadFields(module: string): ViewField[] {
  const panels = app.listLayouts.getListConfigPopulated(module)?.panels ?? [];
  const [, ...rows] = panels.find(({ name }) => name === PANELS_KEYS.main)?.fields ?? [];
  return rows.flat();
}

/** The field that lists use as the title. Records without a name are known by it, such as claims by their number. */
export function getTitleField(module: string): ViewField | undefined {
  return app.contextMetaManager.getContextMeta('list', module)?.listItemTitleField;
}

function getTitle(record: TarvoBean, cells: CellWriter): string {
  const field = getTitleField(record.module);
  if (!field || !cells.isText(field, record.module)) return '';
  return String(cells.write(field, record)?.text ?? '');
}

/** With large text, a longer name takes more than two lines ... */
const LONG_NAME = 40;
/** ... and one that is longer than this would push everything else off the screen. */
const LONGEST_NAME = 120;

export function getRecordHead(record: TarvoBean, fields: ViewField[], cells: CellWriter): RecordHead {
  const { module } = record;
  const isErased = isNameErased(record);
  const name = isErased
    ? app.lang.get('LBL_VALUE_ERASED', module)
    : getRecordName(record) || getTitle(record, cells);
  return {
    module,
    name: shorten(name) || app.lang.getModuleName(module),
    isNameLong: name.length > LONG_NAME,
    isNameErased: isErased,
    isEditable: record.hasEditAccess(),
    isEscalated: isOn(record.get('is_escalated')),
    badge: isErased || !name ? undefined : getRecordBadge(record, name),
    line: fields
      .filter((field) => cells.isText(field, module))
      .flatMap((field) => cells.write(field, record) ?? []),
  };
}

/** Cuts off the end of a name, but no character in half. */
function shorten(name: string): string {
  const characters = [...name];
  return characters.length > LONGEST_NAME ? `${characters.slice(0, LONGEST_NAME - 1).join('')}…` : name;
}
