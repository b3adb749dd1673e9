import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { getQuotesQLIFooterFields } from '../../app/utils/quotes';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ComponentAction } from '../../ui/component-actions';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { DetailView } from '../detail/detail-view';
import { RecordCardView } from '../detail/record-card-view';
import { DISCOUNT_PERCENTAGE } from './fields/quotes-deal-total-field';
import { QliBundlesSummaryView } from './qli-bundles-summary-view';
import { confirmItemDeletion } from './qli-group-edit-view';
import { getQuoteDataView } from './quotes-edit-view';

const LINE_ITEMS = 'qli-bundles-summary';

/** The screen of one quote, with a tab for its line items. */
export class QuotesDetailView extends DetailView {
  override getDataView(): string {
    return getQuoteDataView('detail');
  }

  override getViewDefs(options: ContainerViewOptions): ViewDefinition[] {
    const definitions = super.getViewDefs(options);
    const getEditData = () => ({ activeTab: this.#isShowingLineItems() ? 'lineitems' : 'profile' });
    return definitions.map((definition) =>
      definition.viewId === 'detail' ? { ...definition, getEditData } : definition,
    );
  }

  /** The tab with the line items is created when it is first shown, but its data is loaded with the quote. */
  override getContextFields(): string[] {
    return [
      ...super.getContextFields(),
      'bundles',
      DISCOUNT_PERCENTAGE,
      ...getQuotesQLIFooterFields().flatMap(({ name }) => name ?? []),
    ];
  }

  override getTabViews(options: ContainerViewOptions): ViewDefinition[] {
    const tabs = super.getTabViews(options);
    const isOffered = app.supportedFeatures.enhancedQuotes && app.acl.hasAccess('access', 'Products');
    if (!isOffered) return tabs;
    const { module } = options;
    const lineItems = {
      title: 'LBL_PRODUCTS_SUBPANEL_TITLE',
      view: QliBundlesSummaryView,
      viewId: LINE_ITEMS,
    };
    return [...tabs.slice(0, 1), { ...lineItems, module }, ...tabs.slice(1)];
  }

  #isShowingLineItems(): boolean {
    return this.tabs?.currentView?.options.viewId === LINE_ITEMS;
  }

  /** Always loads the whole quote, because the totals depend on everything that may have changed elsewhere. */
  override loadData({ partialLoad, ...options }: ReloadOptions = {}): Promise<unknown> {
    return super.loadData({ ...options, forceFetch: true });
  }

  /** Only the first tab reports that the quote couldn't be loaded, and offers to try again. */
  override bindDataChange(): void {
    super.bindDataChange();
    if (!this.model) return;
    this.listenTo(this.model, 'data:sync:error', (method: RequestMethod) => {
      const tab = this.tabs?.currentView;
      const isMissing = tab instanceof QliBundlesSummaryView && !tab.isLoaded;
      if (method === 'read' && isMissing) this.tabs?.switchView({ index: 0 });
    });
  }

  // Actions of a line item

  /** The tab with the line items passes actions to the screen when it can't handle them alone. */
  override propagateComponentAction(action: ComponentAction): void {
    if (action.name !== 'quote:item:action' || !action.options) {
      super.propagateComponentAction(action);
      return;
    }
    const { modelId, action: wanted } = action.options;
    if (wanted === 'edit') this.editQli({ modelId });
    else this.deleteQli({ modelId });
  }

  editQli({ modelId }: { modelId: string }): void {
    const card = this.getViews().find((child) => child instanceof RecordCardView);
    card?._openEditView({ data: { qliModelId: modelId, activeTab: 'lineitems' } });
  }

  async deleteQli({ modelId }: { modelId: string }): Promise<void> {
    const item = this.#findItem(modelId);
    if (!item || !(await confirmItemDeletion(item))) return;
    item.destroy({ wait: true, success: () => this.loadData() });
  }

  #findItem(id: string): TarvoBean | undefined {
    const groups = this.model?.getRecords('bundles')?.models ?? [];
    const items = groups.flatMap((group) => group.getRecords('product_bundle_items')?.models ?? []);
    return items.find((item) => item.id === id);
  }
}
