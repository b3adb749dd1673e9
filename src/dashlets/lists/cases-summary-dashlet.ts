/*
 * Gives a customer's cases one tab for each of three fixed statuses, each filtered to its own
 * status and titled with the translated text.
 */
import { app } from '../../framework/app';
import type { ListTab } from './tab-filters';
import { TabbedListViewDashlet } from './tabbed-list-view-dashlet';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'cases-summary': typeof CasesSummaryDashlet;
  }
}

const MODULE = 'Cases';
const STATES = ['New', 'Pending Input', 'Assigned'];

/** The open cases of a customer, by status. */
export class CasesSummaryDashlet extends TabbedListViewDashlet {
  override getTabs(): ListTab[] {
    return STATES.map((status) => ({
      module: MODULE,
      label: status,
      link: 'cases',
      filters: { status: { $in: [status] } },
    }));
  }

  override getTabTitle({ label = '' }: ListTab): string {
    const { options } = app.metadata.getField({ module: MODULE, name: 'status' }) ?? {};
    // The status itself is the title if the field has no named list or the list has no text for
    // it.
    return (typeof options === 'string' && app.lang.getAppListStrings(options)[label]) || label;
  }
}
