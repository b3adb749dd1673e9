import { differenceBy, partition, uniq } from 'lodash-es';
import type { SqlStatement } from '../../plugins/platform-calls';
import { readText } from '../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../sql/link-statements';
import type { TableLink } from '../sql/links';
import { isLinkRow, type LogRow, type RecordRow } from '../sql/log-row';
import { selectOldestTransactions, toLogRow } from '../sql/log-statements';
import type { OfflineModel } from '../sql/offline-model';
import type { LogUpdate } from './log-update';
import { listOnlyPartners } from './related-fields';

/** SQLite's value for no limit. */
const ALL = -1;

/** A change that chose or removed the only partner of a record, which can have no other one either. */
interface Choice {
  row: RecordRow;
  link: TableLink;
  column: string;
  holderColumn: string;
  id: string;
  before: string;
  after: string;
  /** The record that lost the partner. */
  takenFrom: string;
}

/** Who belongs to whom, in both directions. */
class Pairs {
  readonly #partners = new Map<string, string>();

  of(id: string): string {
    return this.#partners.get(id) ?? '';
  }

  part(id: string): void {
    this.#partners.delete(this.of(id));
    this.#partners.delete(id);
  }

  join(id: string, partner: string): void {
    for (const each of [id, partner]) this.part(each);
    if (!id || !partner) return;
    this.#partners.set(id, partner).set(partner, id);
  }

  /** Somebody else may have given one of them another partner. */
  joinAgain(id: string, partner: string): void {
    if (!this.of(id) && !this.of(partner)) this.join(id, partner);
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
  const [found = []] = await update.session.read([selectOldestTransactions(0, ALL)]);
  const rows = found.map(toLogRow);
  const removed = differenceBy(former, update.waiting.rows, '_tx_uid');
  const left = new Map(differenceBy(rows, removed, '_tx_uid').map((row) => [row._tx_uid, row]));
  for (const row of update.waiting.rows) left.set(row._tx_uid, row);
  for (const relationship of relationships) {
    const [all, others] = [rows, [...left.values()]].map((some) =>
      some.flatMap((row) => listChoices(model, row)).filter((choice) => nameOf(choice) === relationship),
    ) as [Choice[], Choice[]];
    const pairs = await findPairs(update, all);
    for (const { id, before, after, takenFrom } of all.toReversed()) {
      if (pairs.of(id) !== after) continue;
      pairs.part(id);
      pairs.joinAgain(id, before);
      pairs.joinAgain(takenFrom, after);
    }
    for (const choice of others) {
      const row = await chooseAgain(update, choice, pairs);
      left.set(row._tx_uid, row);
    }
    update.add(...showPairs(model, all, pairs));
  }
}

/** Updates all pairs that the changes have made or parted. */
function showPairs(model: OfflineModel, choices: Choice[], pairs: Pairs): SqlStatement[] {
  const seen = choices.flatMap(({ link, id, before, after, takenFrom }) => [
    { link, id, relatedId: before },
    { link, id, relatedId: after },
    { link, id: takenFrom, relatedId: after },
  ]);
  const [kept, parted] = partition(
    seen.filter(({ id, relatedId }) => id && relatedId),
    ({ id, relatedId }) => pairs.of(id) === relatedId,
  );
  return [
    ...parted.flatMap(({ link, ...pair }) => buildDeleteRelationship(model, link, pair)),
    ...kept.flatMap(({ link, ...pair }) => buildSqlReplaceRelationship(model, link, pair)),
  ];
}

const nameOf = ({ link }: Choice) => link.relationship;

function listChoices(model: OfflineModel, row: LogRow): Choice[] {
  if (isLinkRow(row)) return [];
  return listOnlyPartners(model, row._tx_bean_module).flatMap(({ link, column, holderColumn }) => {
    const change = row._tx_updated_fields?.[column];
    if (!change) return [];
    const [before, after] = [change.before, change.after].map((id) => String(id ?? '')) as [string, string];
    const takenFrom = change.takenFrom ?? '';
    return [{ row, link, column, holderColumn, id: row._tx_bean_id, before, after, takenFrom }];
  });
}

/** The pairs that the device shows now. */
async function findPairs(update: LogUpdate, choices: Choice[]): Promise<Pairs> {
  const pairs = new Pairs();
  for (const { link, column, holderColumn, id, before, after, takenFrom } of choices) {
    const shown = [
      ...[id, takenFrom].map((each) => ({ module: link.module, id: each, column })),
      ...[before, after].map((each) => ({ module: link.relatedModule, id: each, column: holderColumn })),
    ];
    for (const each of shown) {
      const { stored } = each.id ? await update.findStored(each.module, each.id) : {};
      const partner = readText(stored ?? {}, each.column);
      if (partner) pairs.join(each.id, partner);
    }
  }
  return pairs;
}

/** Makes a choice again. Its row notes which pairs it parts now, so that it can be undone, too. */
async function chooseAgain(update: LogUpdate, choice: Choice, pairs: Pairs): Promise<LogRow> {
  const { row, link, column, id, after } = choice;
  const [before, takenFrom] = [pairs.of(id), pairs.of(after)];
  pairs.join(id, after);
  if (before === choice.before && takenFrom === choice.takenFrom) return row;
  const changes = { ...row._tx_updated_fields };
  changes[column] = { before, after, takenFrom };
  const name = link.shownIn.own?.name ?? '';
  if (changes[name]) {
    const { stored } = before ? await update.findStored(link.relatedModule, before) : {};
    changes[name] = { ...changes[name], before: readText(stored ?? {}, 'name') };
  }
  const again = { ...row, _tx_updated_fields: changes };
  update.change(again);
  return again;
}
