import { mapValues, pick } from 'lodash-es';
import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import { convertAmount } from '../../framework/records/amounts';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** Values by field, each with the currency in which it was entered. */
export type EnteredTotals = Record<string, Attributes>;

const parser = new ExpressionParser();

/** What users enter themselves while the deal has no records behind the link, such as its amount without line items. */
export function readEnteredTotals(deal: TarvoBean, link: string): EnteredTotals {
  const fields = Object.values(app.metadata.getModule(deal.module, 'fields') ?? {});
  const totals = fields.filter(
    ({ calculated, enforced, formula = '' }) =>
      calculated && !enforced && parser.getFieldsFromExpression(formula).includes(link),
  );
  return Object.fromEntries(totals.map(({ name }) => [name, pick(deal.attributes, name, 'currency_id')]));
}

/** Enters these values again, in the present currency of the deal. */
export function enterTotals(deal: TarvoBean, entered: EnteredTotals): void {
  const amounts = deal.getAmountFields().map(({ name }) => name);
  const present = mapValues(entered, (values, name) =>
    amounts.includes(name) ? convertAmount(name, values, deal.attributes) : values[name],
  );
  const { conversion } = deal;
  // If the deal returns to its former currency, they get their numbers back.
  if (conversion) {
    deal.conversion = {
      entered: { ...conversion.entered, ...entered },
      result: { ...conversion.result, ...present },
    };
  }
  deal.set(present);
}
