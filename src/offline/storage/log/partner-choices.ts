import { compact } from 'lodash-es';
import { type End, getShownColumns, type TableLink } from '../../sql/links';
import { isLinkRow, type LinkRow, type LogRow } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { listOnlyPartners } from '../records/related-fields';

/**
 * A record and the column in which it shows its only partner: within one module, it can show others in other columns. Empty
 * without a record.
 */
export type Place = `${string} ${string}` | '';

export const placeOf = (column: string, id: unknown): Place => (id ? `${column} ${id}` : '');

export const columnOf = (place: Place) => place.slice(0, place.indexOf(' '));
export const idOf = (place: Place): string => place.slice(place.indexOf(' ') + 1);

/** A change that chose or removed the only partner of a record, which can have no other one either. */
export interface Choice {
  row: LogRow;
  link: TableLink;
  column: string;
  holderColumn: string;
  own: Place;
  before: Place;
  after: Place;
  /** The record that lost the partner. */
  takenFrom: Place;
  /** Removing a link only parts this pair. Without it, the record keeps the partner that it has. */
  removed?: Place;
}

/** The places whose partner a change affects. */
export function listAffected(model: OfflineModel, row: LogRow): Place[] {
  return listChoices(model, row).flatMap(({ own, before, after, takenFrom }) =>
    compact([own, before, after, takenFrom]),
  );
}

/** A partner is chosen in a field, or in the list of the record's link. */
export function listChoices(model: OfflineModel, row: LogRow): Choice[] {
  const isLink = isLinkRow(row);
  const [module, id] = isLink
    ? [row._tx_related_module, row._tx_related_id]
    : [row._tx_bean_module, row._tx_bean_id];
  return listOnlyPartners(model, module).flatMap(({ link, column, holderColumn }) => {
    if (isLink && link.name !== row._tx_link) return [];
    const change = isLink ? readLinkChange(row) : row._tx_updated_fields?.[column];
    if (!change) return [];
    const [own, takenFrom] = [placeOf(column, id), placeOf(column, change.takenFrom)];
    const [before, after] = [placeOf(holderColumn, change.before), placeOf(holderColumn, change.after)];
    const removed = isLink && !after ? placeOf(holderColumn, row._tx_bean_id) : undefined;
    return [{ row, link, column, holderColumn, own, before, after, takenFrom, removed }];
  });
}

/** The columns in which records show a partner that was chosen or taken away, by the id of the record. */
export function listChosenColumns(model: OfflineModel, rows: LogRow[]): Map<string, string[]> {
  const columns = new Map<string, string[]>();
  for (const { link, own, before, after, takenFrom } of rows.flatMap((row) => listChoices(model, row))) {
    const ends: [End, Place[]][] = [
      ['own', [own, takenFrom]],
      ['related', [before, after]],
    ];
    for (const [end, places] of ends) {
      for (const id of compact(places).map(idOf))
        columns.set(id, [...(columns.get(id) ?? []), ...getShownColumns(link, end)]);
    }
  }
  return columns;
}

function readLinkChange({ _tx_updated_fields: { before, after, takenFrom, partnerWas } }: LinkRow) {
  const wasLinked = after || !partnerWas;
  return { before: wasLinked ? before?.id : '', after: after?.id, takenFrom };
}
