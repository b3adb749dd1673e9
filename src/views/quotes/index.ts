import type { Area } from '../../ui/areas/area';
import { ProductTemplateRelateField } from './fields/product-template-relate-field';
import { ProductsCurrencyField } from './fields/products-currency-field';
import { QuotesDealTotalField } from './fields/quotes-deal-total-field';
import { QuotesTaxRateRelateField } from './fields/quotes-tax-rate-relate-field';
import { QliBundlesSummaryView } from './qli-bundles-summary-view';
import { QuotesDetailView } from './quotes-detail-view';
import { QuotesEditView } from './quotes-edit-view';
import './quotes.css';

export { convertToOpportunity, convertToQuote } from './conversions';
export { completeNewQuote, convertLineItems, saveCopiedQuote } from './save-without-form';

const quotes: Area = {
  views: [
    { baseType: 'detail', module: 'Quotes', cmp: QuotesDetailView },
    { baseType: 'edit', module: 'Quotes', cmp: QuotesEditView },
    { baseType: 'qli-bundles-summary', cmp: QliBundlesSummaryView },
  ],
  fields: [
    { baseType: 'currency', module: 'Products', cmp: ProductsCurrencyField },
    { baseType: 'currency', module: 'Quotes', cmp: QuotesDealTotalField },
    { baseType: 'relate', module: 'Products', cmp: ProductTemplateRelateField },
    { baseType: 'relate', module: 'Quotes', cmp: QuotesTaxRateRelateField },
  ],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
};
export default quotes;
