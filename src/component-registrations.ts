/*
 * Ties base types to the view classes that implement them, and hands these pairs to a component
 * registry. Some base types occur more than once: 'list' has an entry without a module and others
 * for 'Search' and 'Teams', so the module is part of what tells entries apart. The classes are
 * imported statically, which means that loading this module loads all of them too. Nothing is
 * registered by the import itself: the caller has to pass its registry to `registerViews`, and
 * views can be looked up there only afterwards.
 */
import { LoginView } from './login/screens/login-view';
import type { ComponentRegistry, ViewRegistration } from './ui/component-registry';
import { SwitchContainerView } from './ui/container/switch-container-view';
import { ContextMenuView } from './ui/context-menu/context-menu-view';
import { ErrorView } from './ui/error/error-view';
import { ActionsBarView } from './ui/header/actions-bar-view';
import { HeaderEditView } from './ui/header/header-edit-view';
import { HeaderView } from './ui/header/header-view';
import { MainMenuView } from './ui/main-menu/main-menu-view';
import { DismissibleAlertView } from './ui/overlays/dismissible-alert-view';
import { PopupActionPanelView } from './ui/overlays/popup-action-panel-view';
import { RightMenuView } from './ui/right-menu/right-menu-view';
import { DetailView } from './views/detail/detail-view';
import { DocuSignRecordCardView } from './views/detail/docusign-record-card-view';
import { LeadsRecordSummaryView } from './views/detail/leads-record-summary-view';
import { RecordCardView } from './views/detail/record-card-view';
import { RecordSummaryView } from './views/detail/record-summary-view';
import { RelatedRecordsView } from './views/detail/related-records-view';
import { FiltersView } from './views/filters/filters-view';
import { SearchBoxView } from './views/filters/search-box-view';
import { TagPanelView } from './views/filters/tag-panel-view';
import { ConfigurableListView } from './views/list/configurable-list-view';
import { FilteredListView } from './views/list/filtered-list-view';
import { GlobalSearchListView } from './views/list/global-search-list-view';
import { InnerListView } from './views/list/inner-list-view';
import { MultiSelectPanelView } from './views/list/multi-select-panel-view';
import { TeamsListView } from './views/list/teams-list-view';

/** The views of the start-up script. Areas bring their own. */
const registrations: ViewRegistration[] = [
  { baseType: 'actions-bar', cmp: ActionsBarView },
  { baseType: 'header', cmp: HeaderView },
  { baseType: 'headerEdit', cmp: HeaderEditView },
  { baseType: 'main-menu', cmp: MainMenuView },
  { baseType: 'right-menu', cmp: RightMenuView },
  { baseType: 'alert', cmp: DismissibleAlertView },
  { baseType: 'popup-action-panel', cmp: PopupActionPanelView },
  { baseType: 'login', cmp: LoginView },
  { baseType: 'error', cmp: ErrorView },
  { baseType: 'context-menu', cmp: ContextMenuView },
  { baseType: 'filters', cmp: FiltersView },
  { baseType: 'search-box', cmp: SearchBoxView },
  { baseType: 'tag-panel', cmp: TagPanelView },
  { baseType: 'inner-list', cmp: InnerListView },
  { baseType: 'configurable-list', cmp: ConfigurableListView },
  { baseType: 'multiselect-panel', cmp: MultiSelectPanelView },
  { baseType: 'list', cmp: FilteredListView },
  { baseType: 'list', module: 'Search', cmp: GlobalSearchListView },
  { baseType: 'list', module: 'Teams', cmp: TeamsListView },
  { baseType: 'record-summary', cmp: RecordSummaryView },
  { baseType: 'record-summary', module: 'Leads', cmp: LeadsRecordSummaryView },
  { baseType: 'detail', cmp: DetailView },
  { baseType: 'record-card', cmp: RecordCardView },
  { baseType: 'record-card', module: 'DocuSignEnvelopes', cmp: DocuSignRecordCardView },
  { baseType: 'related-records', cmp: RelatedRecordsView },
  { baseType: 'switch-container', cmp: SwitchContainerView },
];

/** Enters every view under the name by which others look it up. */
export function registerViews(registry: ComponentRegistry): void {
  // Entries are passed in the order of the list, so the general 'list' entry comes before those
  // for 'Search' and 'Teams'. The registry receives the objects of the list itself, not copies,
  // and a second call would pass the same ones again. If one registration throws, the loop ends: a
  // failure at 'login', the eighth entry, leaves the seven before it passed on and the rest not.
  for (const registration of registrations) registry.registerComponent(registration);
}
