import { union } from 'lodash-es';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { LatestLoad } from '../../framework/utils/latest-load';
import { membersOf } from '../../framework/utils/members';
import type { TabAction } from '../../ui/container/switcher';
import { TabSwitcherView } from '../../ui/container/tab-switcher-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { pick } from '../../ui/pick';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { type FilteredListOptions, FilteredListView } from '../../views/list/filtered-list-view';
import { PANELS_KEYS } from '../../views/list/list-layout';
import type { ListLoadOptions } from '../../views/list/list-state';
import { DashletView, type DashletViewOptions, type RouteTarget } from '../base/dashlet-view';
import { DocumentsToSignView } from './documents-to-sign-view';
import { downloadEnvelope } from './envelope-actions';
import { EnvelopeOverview, type EnvelopeOverviewOptions } from './envelope-overview';
import { type EnvelopeStatus, getEnvelopeStatuses } from './envelope-statuses';
import { signDocuments } from './sign-documents';
import { getText, notify } from './signature-texts';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    docusign: typeof DocuSignDashlet;
  }
}

const MODULE = 'DocuSignEnvelopes';
/** The fields that a list of envelopes always needs, whatever it shows. */
const FIELDS = ['name', 'date_entered', 'created_by_name', 'status', 'envelope_id'];

const LAYOUT = {
  [PANELS_KEYS.main]: [['name'], ['date_entered', 'created_by_name']],
  [PANELS_KEYS.sidebar]: [['status']],
};

/**
 * The documents that were sent for signing, for all records or a single one. On a record's dashboard, users can also
 * select documents and send them. While they do this, the tab with these documents fills the dashlet.
 */
export class DocuSignDashlet extends DashletView {
  override className = 'dashlet docusign';
  override viewSwitcher: DashletView['viewSwitcher'] = TabSwitcherView;
  override loadViewOnSwitch = true;
  /** Not set until the server has responded. */
  hasConnection?: boolean;
  isSignModeEnabled = false;
  /** The server couldn't be asked whether the user has an account. */
  #isUnknown = false;
  readonly #check = new LatestLoad();
  /** The tab to return to after signing. */
  #formerIndex = 0;

  // The record

  get #scope() {
    const { parentModel } = this.options;
    return { recordModule: parentModel?.module ?? 'Home', recordId: parentModel?.id };
  }

  get #owner() {
    const { parentModel, dashboardId } = this.options;
    return parentModel
      ? { parentModule: parentModel.module, parentId: parentModel.id }
      : { parentModule: 'Home', parentId: dashboardId };
  }

  // Tabs

  override getViewDefs({ meta, parentModel, dashboardId }: DashletViewOptions): ViewDefinition[] {
    if (this.hasConnection === undefined) return [];
    const overview: ViewDefinition & EnvelopeOverviewOptions = {
      viewId: 'overviewTab',
      title: getText('LBL_OVERVIEW'),
      view: EnvelopeOverview,
      meta,
      parentModel,
      dashboardId,
      scope: this.#scope,
      onStatusClick: (status) => this.#showEnvelopes(status),
    };
    const envelopes = this.#defineList('docusign-envelopes-list', {
      viewId: 'envelopesTab',
      title: getText('LBL_ENVELOPES'),
      defaultSortingField: 'status',
      contextMenuActions: [downloadAction],
      initOptions: {
        predefinedFilters: getEnvelopeStatuses().map(({ status, text }) => ({
          id: `records_${status}`,
          name: text,
          params: { status },
        })),
      },
    });
    if (!this.hasConnection) return [overview, envelopes];
    const drafts = this.#defineList(
      'docusign-drafts-list',
      {
        viewId: 'draftsTab',
        title: getText('LBL_DRAFTS'),
        defaultSortingField: 'date_entered',
        contextMenuActions: [this.#getDraftAction()],
      },
      { status: 'created' },
    );
    const newEnvelope = {
      viewId: 'newEnvTab',
      title: getText('LBL_NEW_ENVELOPE'),
      view: DocumentsToSignView,
      module: 'Documents',
      context: new Context({ module: 'Documents' }).prepare(),
      korvelLogicEnabled: false,
      contextMenuOnSwipeDisabled: true,
      navigationName: NavigationInitiator.DASHLET_LIST,
      tabActions: this.#getSignActions(),
    };
    return [overview, envelopes, drafts, ...(parentModel ? [newEnvelope] : [])];
  }

  #defineList(metadataView: string, options: FilteredListOptions, params?: object): ViewDefinition {
    const { recordModule, recordId: record } = this.#scope;
    return {
      view: FilteredListView,
      module: MODULE,
      context: new Context({ module: MODULE }).prepare(),
      sortingMetaRef: metadataView,
      listViewMetaRef: metadataView,
      defaultFieldsLayout: LAYOUT,
      isSearchEnabled: false,
      isMultiSelectAvailable: false,
      contextMenuOnSwipeDisabled: true,
      buildRecordRoute: (target: RouteTarget) => this.buildRecordRoute(target),
      navigationName: NavigationInitiator.DASHLET_LIST,
      ...options,
      initOptions: {
        isStatePersistent: false,
        ...options.initOptions,
        getListStateParams: (load: ListLoadOptions) => ({
          ...load,
          fields: union(FIELDS, load.fields),
          params: {
            ...load.params,
            recordModule,
            record,
            layout: 'records',
            // The offline data doesn't say which envelopes belong to the record.
            skipOfflineRead: true,
            ...params,
          },
        }),
      },
    };
  }

  // Loading

  /** Checks the account again, because the user may have connected it in the meantime. */
  override async loadData(options?: LoadOptions): Promise<unknown> {
    const isKnown = this.hasConnection || (await this.#updateConnection());
    return isKnown ? super.loadData(options) : undefined;
  }

  override get isDue(): boolean {
    return super.isDue || this.#isUnknown;
  }

  /** Returns false if the user left before the response arrived. */
  async #updateConnection(): Promise<boolean> {
    if (this.hasConnection === undefined) this.showNotice('loading');
    const answer = await this.#check.run(() => app.docuSign.isConnected().catch(() => 'unknown' as const));
    if (answer === undefined || this.disposed) return false;
    // The user can still see the envelopes.
    this.#isUnknown = answer === 'unknown';
    const hasConnection = answer === true;
    this.showNotice();
    if (hasConnection === this.hasConnection) return true;
    this.hasConnection = hasConnection;
    this.initViewDefs(this.options);
    this.render();
    this.#updateHeader();
    return true;
  }

  override abortActiveRequests(): boolean {
    const isChecking = this.#check.isRunning;
    this.#check.drop();
    return super.abortActiveRequests() || isChecking;
  }

  /** Reloads the envelopes, because the user signs documents outside the app and expects to see the result. */
  override onAppResume(): void {
    this.reloadCurrentView({ forceFetch: true });
    super.onAppResume();
  }

  // The overview opens the envelopes

  async #showEnvelopes(status: EnvelopeStatus): Promise<void> {
    this.switchView({ index: this.#findTab('envelopesTab'), skipLoad: true });
    const envelopes = this.currentView;
    if (!(envelopes instanceof FilteredListView)) return;
    const { filterBar } = envelopes;
    filterBar?.setActiveFilter(filterBar.getFilter(`records_${status}`));
    await this._loadView(envelopes, { forceFetch: true });
  }

  #findTab(viewId: string): number {
    return this._viewDefs.findIndex((each) => each.viewId === viewId);
  }

  #getDraftAction(): RecordAction {
    return {
      name: 'open-draft',
      types: ['context-menu'],
      rank: 1,
      label: getText('LBL_OPEN_DRAFT'),
      iconKey: 'actions.createFolder',
      isOnlineOnly: true,
      autoClose: true,
      handler: async (list: ActionView, draft: TarvoBean) => {
        const draftEnvelopeId = String(draft.get('envelope_id'));
        // An envelope that can't be opened may have changed.
        if (!(await signDocuments({ ...this.#owner, draftEnvelopeId })))
          list.loadData?.({ forceFetch: true });
      },
    };
  }

  // Signing

  override createNew(): void {
    this.setSignModeEnabled(true);
  }

  /** Lets the new envelope fill the dashlet, or restores the previous tab. */
  setSignModeEnabled(isEnabled: boolean): void {
    if (isEnabled === this.isSignModeEnabled) return;
    this.isSignModeEnabled = isEnabled;
    const { activeIndex } = this;
    this.switchView({ index: isEnabled ? this.#findTab('newEnvTab') : this.#formerIndex });
    this.#formerIndex = activeIndex ?? 0;
    this.#updateTabs();
    this.#updateHeader();
  }

  override renderSwitcher(): void {
    super.renderSwitcher();
    this.#updateTabs();
  }

  #updateTabs(): void {
    const { viewSwitcher } = this;
    if (!(viewSwitcher instanceof TabSwitcherView)) return;
    viewSwitcher.setTabActionsVisible(this.isSignModeEnabled, this.#findTab('newEnvTab'));
  }

  get #documents(): DocumentsToSignView | undefined {
    return this.getViews().find((view) => view instanceof DocumentsToSignView);
  }

  #getSignActions(): TabAction[] {
    return [
      { label: 'LBL_CLEAR', handler: () => this.#documents?.clear() },
      {
        label: 'LBL_MOBILE_CHOOSE_DOCUMENTS',
        iconKey: 'actions.searchadd',
        handler: () => this.#chooseDocuments(),
      },
      { label: 'LBL_SEND_TO_DOCUSIGN', iconKey: 'actions.send', handler: () => this.#sign() },
    ];
  }

  async #chooseDocuments(): Promise<void> {
    const names = { module: app.lang.getModuleName('Documents', { plural: true }) };
    const title = app.lang.get('LBL_SEARCH_AND_SELECT', undefined, names);
    const chosen = await pick({ module: 'Documents', title, multiselect: true });
    if (chosen) this.#documents?.collection.add(chosen);
  }

  async #sign(): Promise<void> {
    const documents = this.#documents?.collection.map(({ id }) => String(id)) ?? [];
    if (!documents.length) {
      notify('LBL_NO_DOC_SELECTED', 'warning');
      return;
    }
    if (!(await signDocuments({ ...this.#owner, documents })) || this.disposed) return;
    this.#documents?.clear();
    this.setSignModeEnabled(false);
  }

  // The header

  override headerConfig(config?: HeaderConfig): HeaderConfig {
    const own = super.headerConfig(config);
    if (this.isSignModeEnabled) return { ...own, back: false, mainMenu: false, cancel: true };
    return { ...own, rightMenu: Boolean(this.hasConnection && this.options.parentModel) };
  }

  /** Updates the dashboard's header, which asks its dashlets for their settings. */
  #updateHeader(): void {
    this.trigger('dashlet:titled');
  }

  onHeaderCancelClick(): boolean {
    const isSigning = this.isSignModeEnabled;
    this.setSignModeEnabled(false);
    return isSigning;
  }
}

const downloadAction: RecordAction = {
  name: 'download',
  types: ['context-menu'],
  rank: 0,
  label: 'LBL_DOWNLOAD',
  iconKey: 'actions.download',
  isOnlineOnly: true,
  autoClose: true,
  // The service only lets the sender download the documents.
  stateHandlers: {
    isVisible: (_list, envelope) => membersOf(envelope.get('created_by_link')).id === app.user.id,
  },
  handler: (_list: ActionView, envelope: TarvoBean) => downloadEnvelope(envelope),
};
