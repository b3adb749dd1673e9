import { omit, union } from 'lodash-es';
import { getHeaderConfig } from '../../app/screens/header-configs';
import type { ScreenOptions } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import { getCopiedFields } from '../../framework/records/copy-rules';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { canCopyAmounts } from './copy-amounts';
import { openForm } from './dynamic-forms';
import { checkWhole } from './read-whole';

declare module '../../framework/records/context' {
  interface ContextAttributes {
    /** The original of a copy is no longer behind the link of the screen. */
    hasLeftLink?: boolean;
  }
}

/** Opens a form with a copy of the record's current version: the server's, or the user's own if it has yet to be sent. */
export function duplicateRecord(_view: ActionView, record: TarvoBean): void {
  const { module } = record;
  const isOnShow = app.controller.layoutManager.watchShown();
  // Load into a separate record: a reload of the screen's own record would cancel this request.
  const collections = Object.keys(record.getCollectionFields(record.attributes));
  const source = app.data.createBean(module, omit(record.attributes, collections, '_known_lists'));
  source.link = record.link;
  /** The copy is made where the record is now. */
  let hasLeftLink = false;
  source.setOption({ ...record.getOption() }).fetch({
    view: 'edit',
    fields: union(record.getOption()?.fields, getCopiedFields(module)),
    isServerFirst: true,
    apiOptions: {
      onLinkEnd: () => {
        hasLeftLink = true;
      },
    },
    success() {
      if (!isOnShow() || !checkWhole(source)) return;
      if (canCopyAmounts(source)) {
        const { link, parentModule }: ScreenOptions = hasLeftLink ? {} : app.controller.getScreenContext();
        const headerConfig = getHeaderConfig({ baseType: 'edit', create: true, link, parentModule, module });
        openForm(module, { duplicate: true, sourceModel: source, hasLeftLink }, { headerConfig });
        return;
      }
      // The user has opened the menu before the record was loaded.
      const messages = app.lang.get('ERR_NO_VIEW_ACCESS_ACTION');
      app.alert.show('copy_refused', { level: 'warning', messages, autoClose: true });
    },
  });
}
