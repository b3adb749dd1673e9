import { compact, differenceBy, omit, partition, uniq } from 'lodash-es';
import type { SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../../sql/link-statements';
import { isLinkRow, type LogRow, type RecordRow } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { type Choice, columnOf, idOf, listChoices, type Place, placeOf } from '../log/partner-choices';
import { WaitingChanges } from '../log/waiting-changes';
import type { LogUpdate } from './log-update';

/** Who belongs to whom, in both directions. */
class Pairs {
  readonly #partners = new Map<Place, Place>();

  of(place: Place): Place {
    return this.#partners.get(place) ?? '';
  }

  part(place: Place): void {
    this.#partners.delete(this.of(place));
    this.#partners.delete(place);
  }

  join(place: Place, partner: Place): void {
    for (const each of [place, partner]) this.part(each);
    if (!place || !partner) return;
    this.#partners.set(place, partner).set(partner, place);
  }

  /** Somebody else may have given one of them another partner. */
  joinAgain(place: Place, partner: Place): void {
    if (!this.of(place) && !this.of(partner)) this.join(place, partner);
  }
}

/**
 * Each choice of an only partner can part two other pairs. So after some were undone, all others are made again, from the
 * pairs before the first one. `former` are the rows of the update before some of them were changed or removed.
 */
export async function pairAgain(update: LogUpdate, former: LogRow[], changed: LogRow[]): Promise<void> {
  const { model } = update.session;
  const relationships = uniq(changed.flatMap((row) => listChoices(model, row)).map(nameOf));
  if (!relationships.length) return;
  const rows = await update.session.log.read();
  const removed = differenceBy(former, update.waiting.rows, '_tx_uid');
  const left = new Map(differenceBy(rows, removed, '_tx_uid').map((row) => [row._tx_uid, row]));
  for (const row of update.waiting.rows) left.set(row._tx_uid, row);
  for (const relationship of relationships) {
    const [all, others] = [rows, [...left.values()]].map((some) =>
      some.flatMap((row) => listChoices(model, row)).filter((choice) => nameOf(choice) === relationship),
    ) as [Choice[], Choice[]];
    const pairs = await findPairs(update, all);
    for (const { own, before, after, takenFrom } of [...all].reverse()) {
      if (pairs.of(own) !== after) continue;
      pairs.part(own);
      pairs.joinAgain(own, before);
      pairs.joinAgain(takenFrom, after);
    }
    for (const choice of others) {
      const row = await chooseAgain(update, choice, pairs);
      left.set(row._tx_uid, row);
    }
    update.add(...showPairs(model, all, pairs));
  }
}

/**
 * The server has carried out a choice, which has also changed the partners of other records. Their waiting changes continue
 * from there: nobody else has changed anything.
 */
export async function noteParting(update: LogUpdate, row: LogRow): Promise<void> {
  for (const { own, before, after, takenFrom } of listChoices(update.session.model, row)) {
    const partners = new Map([
      [own, after],
      [after, own],
    ]);
    for (const place of uniq(compact([own, before, after, takenFrom]))) {
      const [column, id] = [columnOf(place), idOf(place)];
      const { rows } = await WaitingChanges.of(update.session, [id]);
      const isNext = (other: LogRow): other is RecordRow =>
        !isLinkRow(other) && other._tx_bean_id === id && column in (other._tx_updated_fields ?? {});
      const next = rows.find(isNext);
      const fields = next?._tx_updated_fields ?? {};
      const { [column]: change } = fields;
      if (!next || !change) continue;
      const renewed = { ...omit(change, 'isUnknown'), before: idOf(partners.get(place) ?? '') };
      update.change({ ...next, _tx_updated_fields: { ...fields, [column]: renewed } });
    }
  }
}

/** Updates all pairs that the changes have made or parted. */
function showPairs(model: OfflineModel, choices: Choice[], pairs: Pairs): SqlStatement[] {
  const seen = choices.flatMap(({ link, own, before, after, takenFrom }) => [
    { link, place: own, partner: before },
    { link, place: own, partner: after },
    { link, place: takenFrom, partner: after },
  ]);
  const [kept, parted] = partition(
    seen.filter(({ place, partner }) => place && partner),
    ({ place, partner }) => pairs.of(place) === partner,
  );
  const toPair = ({ place, partner }: (typeof seen)[0]) => ({ id: idOf(place), relatedId: idOf(partner) });
  return [
    ...parted.flatMap((each) => buildDeleteRelationship(model, each.link, toPair(each))),
    ...kept.flatMap((each) => buildSqlReplaceRelationship(model, each.link, toPair(each))),
  ];
}

const nameOf = ({ link }: Choice) => link.relationship;

/** The pairs that the device shows now. */
async function findPairs(update: LogUpdate, choices: Choice[]): Promise<Pairs> {
  const pairs = new Pairs();
  for (const { link, column, holderColumn, own, before, after, takenFrom } of choices) {
    const ends = [
      { module: link.module, places: [own, takenFrom], shownIn: column, back: holderColumn },
      { module: link.relatedModule, places: [before, after], shownIn: holderColumn, back: column },
    ];
    for (const { module, places, shownIn, back } of ends) {
      for (const place of compact(places)) {
        const { stored } = await update.findStored(module, idOf(place));
        const partner = readText(stored ?? {}, shownIn);
        if (partner) pairs.join(place, placeOf(back, partner));
      }
    }
  }
  return pairs;
}

/** Makes a choice again. Its row notes which pairs it parts now, so that it can be undone, too. */
async function chooseAgain(update: LogUpdate, choice: Choice, pairs: Pairs): Promise<LogRow> {
  const { row, own, after, removed } = choice;
  const partner = pairs.of(own);
  const before = removed && partner !== removed ? '' : partner;
  const takenFrom = pairs.of(after);
  if (before || after) pairs.join(own, after);
  if (before === choice.before && takenFrom === choice.takenFrom) return row;
  const again = await noteParted(update, choice, idOf(before), idOf(takenFrom));
  update.change(again);
  return again;
}

async function noteParted(
  update: LogUpdate,
  { row, link, column, after, removed }: Choice,
  before: string,
  takenFrom: string,
): Promise<LogRow> {
  const { stored } = before ? await update.findStored(link.relatedModule, before) : {};
  const name = readText(stored ?? {}, 'name');
  if (isLinkRow(row)) {
    const { partnerWas: _former, ...fields } = row._tx_updated_fields;
    const partner = before ? { module: link.relatedModule, id: before, ...(name && { name }) } : null;
    const noted = removed
      ? { ...(!before && { partnerWas: 'none' as const }) }
      : { before: partner, takenFrom };
    return { ...row, _tx_updated_fields: { ...fields, ...noted } };
  }
  const changes = { ...row._tx_updated_fields };
  const isUnknown = !before && changes[column]?.isUnknown;
  changes[column] = { before, after: idOf(after), takenFrom, ...(isUnknown && { isUnknown }) };
  const nameField = link.shownIn.own?.name ?? '';
  if (changes[nameField]) changes[nameField] = { ...changes[nameField], before: name };
  return { ...row, _tx_updated_fields: changes };
}
