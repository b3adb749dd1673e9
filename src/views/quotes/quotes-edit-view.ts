/*
 * Builds a quote form from up to two tabs that share one save. getViewDefs fills the quote model
 * from its source, if there is one, and then decides whether a line items tab joins the profile
 * tab. Both tabs work on the same quote and the same SaveProgress, which the line items get
 * through QuoteLineItems. createView later hands those line items and their tab to the profile
 * form, so the definitions must exist before the child views.
 */
import { getServerVersion } from '../../app/version-info';
import { takePreferredCurrency } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { versionCompare } from '../../framework/utils/versions';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { EditTabsView } from '../edit/edit-tabs-view';
import { SaveProgress } from '../edit/save-progress';
import { alignCopiedItems, convertLineItem, describeQuote } from './new-quote';
import { QliContainerView } from './qli-container-view';
import { QuoteLineItems } from './quote-line-items';
import { QuoteProfileEditView } from './quote-profile-edit-view';

interface QuoteFormOptions extends ContainerViewOptions {
  /** If false, the form checks the entered data, but other code sends it. */
  serverSync?: boolean;
}

/** The edit screen of quotes: the quote's own fields, and its line items in groups. */
export class QuotesEditView extends EditTabsView {
  declare options: QuoteFormOptions;

  override initialize(options: QuoteFormOptions): void {
    const { activeTab } = options.data ?? {};
    super.initialize(options);
    // A request for 'lineitems' falls back to index 0 when the profile is the only tab. Without
    // activeTab, the index stays as the base class left it.
    if (activeTab) this.activeIndex = activeTab === 'lineitems' && this._viewDefs.length > 1 ? 1 : 0;
  }

  override getDataView(): string {
    return getQuoteDataView('edit');
  }

  override getViewDefs({ context, data, serverSync, getDisplayFields }: QuoteFormOptions): ViewDefinition[] {
    // The arrow functions look up the edit view at each call, because its definition is still
    // being put together here.
    const progress = new SaveProgress({
      syncAlert: (request) => this.getEditView().syncAlert(request),
      startAgain: () => this.getEditView().startAgain(),
      noteProgress: () => this.getEditView().noteProgress(),
    });
    const quote = context?.get('model');
    const { parentModel } = membersOf(data?.convertOptions);
    const source = parentModel instanceof TarvoBean ? parentModel : undefined;
    if (quote && source) describeQuote(quote, source);
    // The form may not show the currency, but its line items have it.
    if (quote && context?.isCreate()) takePreferredCurrency(quote);
    const profile = {
      viewId: 'quoteProfile',
      view: QuoteProfileEditView,
      title: 'LBL_DETAILS',
      overlayTarget: this.el,
      serverSync,
      getDisplayFields,
      progress,
      isConverted: source !== undefined,
    };
    // The screen that opens the form can lock fields, as a process does.
    const restrictFields = (fields: ViewField[]): ViewField[] => {
      // Matching by name keeps the order and number of the fields: one that getDisplayFields
      // leaves out stays as it was, not dropped.
      const chosen = getDisplayFields?.(fields, null) ?? [];
      return fields.map((field) => chosen.find(({ name }) => name === field.name) ?? field);
    };
    const [items] = restrictFields([{ name: 'bundles' }]);
    const hasItems = app.supportedFeatures.enhancedQuotes && app.acl.hasAccess('access', 'Products');
    // A read-only bundles field removes the tab, unless the field is also required.
    if (!quote || !hasItems || (items?.readonly && !items.required)) return [profile];
    const lineItems = new QuoteLineItems(quote, progress);
    // A duplicate takes precedence, so its copied items are not joined by one converted from a
    // source.
    if (context?.get('duplicate')) alignCopiedItems(lineItems);
    else if (source) convertLineItem(lineItems, source);
    // Comes after the copying or converting, so those items are already in place when the
    // beginning is noted.
    if (context?.isCreate()) lineItems.noteBeginning();
    return [
      profile,
      {
        viewId: 'qliGroups',
        view: QliContainerView,
        title: 'LBL_PRODUCTS_SUBPANEL_TITLE',
        activeModelId: data?.qliModelId,
        lineItems,
        restrictFields,
      },
    ];
  }

  override createView(definition: ViewDefinition): TarvoView {
    const child = super.createView(definition);
    const form = this.getEditView();
    if (child instanceof QliContainerView && form instanceof QuoteProfileEditView) {
      form.parts = child.options.lineItems;
      form.itemsTab = child;
    }
    return child;
  }
}

/** Older servers have only one view for quotes. */
export function getQuoteDataView(name: 'edit' | 'detail'): string {
  // For example, 10.2 gives 'record' for both names, while 10.3 itself gives 'edit' or 'detail'.
  return versionCompare(getServerVersion(), '10.3', '<') ? 'record' : name;
}
