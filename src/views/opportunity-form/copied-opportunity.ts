import { app } from '../../framework/app';
import { convertAmount } from '../../framework/records/amounts';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Completes a copy of an opportunity, which has no line items. If the original has none either, its amount was typed, so
 * the copy keeps it. Otherwise the other estimates were for line items that the copy lacks, too.
 */
export function completeOpportunity(copy: TarvoBean, source: TarvoBean): void {
  const isTyped = String(source.get('total_revenue_line_items')) === '0';
  if (!isTyped) copy.set({ best_case: undefined, worst_case: undefined }, { unset: true });
  else if (app.acl.hasAccessToModel('create', copy, 'amount')) {
    // A button may have chosen another currency for the copy.
    copy.set('amount', convertAmount('amount', source.attributes, copy.attributes));
  }
}
