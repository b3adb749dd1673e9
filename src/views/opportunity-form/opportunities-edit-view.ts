import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { EditTabsView } from '../edit/edit-tabs-view';
import { SaveProgress } from '../edit/save-progress';
import { LINE_ITEMS, OpportunityProfileEditView } from './opportunity-profile-edit-view';
import { RliCollectionEditView } from './rli-collection-edit-view';

const MODULE = 'RevenueLineItems';

interface OpportunityFormOptions extends ContainerViewOptions {
  /** If false, the form checks the entered data, but other code sends it. */
  serverSync?: boolean;
  /** The opportunity must have a line item. */
  isRliRequired?: boolean;
}

/** The edit screen of opportunities. A new opportunity is created together with its revenue line items. */
export class OpportunitiesEditView extends EditTabsView {
  declare options: OpportunityFormOptions;
  // Render all tabs, because errors in a line item appear in its form.
  override lazyRender = false;

  override getViewDefs({
    context,
    serverSync,
    getDisplayFields,
    isRliRequired,
  }: OpportunityFormOptions): ViewDefinition[] {
    const form = {
      viewId: 'opportunityEdit',
      view: OpportunityProfileEditView,
      title: 'LBL_DETAILS',
      overlayTarget: this.el,
      serverSync,
      getDisplayFields,
    };
    if (!context?.isCreate() || !canCreateLineItems()) return [form];
    const items = {
      viewId: 'rliListEdit',
      view: RliCollectionEditView,
      module: MODULE,
      title: app.lang.getModuleName(MODULE, { plural: true }),
      isRequired: isRliRequired,
      progress: new SaveProgress({
        syncAlert: (request) => this.getEditView().syncAlert(request),
        startAgain: () => this.getEditView().startAgain(),
        noteProgress: () => this.getEditView().noteProgress(),
      }),
    };
    return [form, items];
  }

  override getViewContext(definition: ViewDefinition): Context | undefined {
    const parentModel = this.context.get('model');
    if (definition.view !== RliCollectionEditView || !parentModel) return super.getViewContext(definition);
    const place = { module: MODULE, link: LINE_ITEMS, parentModule: parentModel.module, parentModel };
    const collection = parentModel.getRelatedCollection(LINE_ITEMS);
    return new Context({ ...place, create: true, collection });
  }

  override createView(definition: ViewDefinition): TarvoView {
    const child = super.createView(definition);
    if (child instanceof RliCollectionEditView) this.getEditView().parts = child;
    return child;
  }
}

function canCreateLineItems(): boolean {
  const isKnown = app.metadata.getModule(MODULE) !== undefined;
  return app.supportedFeatures.createRelatedRLI && isKnown && app.acl.hasAccess('create', MODULE);
}
