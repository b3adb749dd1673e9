import { about } from './about.ts';
import { actions } from './actions.ts';
import { calendar } from './calendar.ts';
import { dashlets } from './dashlets.ts';
import { dates } from './dates.ts';
import { device } from './device.ts';
import { editing } from './editing.ts';
import { errors } from './errors.ts';
import { fields } from './fields.ts';
import { files } from './files.ts';
import { filters } from './filters.ts';
import { general } from './general.ts';
import { lists } from './lists.ts';
import { login } from './login.ts';
import { maps } from './maps.ts';
import { menus } from './menus.ts';
import { moduleLabels } from './module-labels.ts';
import { offline } from './offline.ts';
import { overlays } from './overlays.ts';
import { pickers } from './pickers.ts';
import { records } from './records.ts';
import { sales } from './sales.ts';
import { serverLabels, serverLists, serverModuleLabels } from './server-labels.ts';
import { settings } from './settings.ts';
import { startFailure } from './start-failure.ts';
import { validation } from './validation.ts';

/** The app's own texts, for the time before the first sync and where a server has none. */
export const builtInLabels = {
  app_strings: {
    ...startFailure,
    ...general,
    ...errors,
    ...validation,
    ...dates,
    ...files,
    ...device,
    ...maps,
    ...offline,
    ...overlays,
    ...menus,
    ...records,
    ...lists,
    ...actions,
    ...filters,
    ...editing,
    ...sales,
    ...fields,
    ...pickers,
    ...login,
    ...about,
    ...settings,
    ...dashlets,
    ...calendar,
  },
  mod_strings: moduleLabels,
};

/** What stays of a server's labels although its metadata doesn't name it. */
export const keptLabels = {
  app_strings: [...Object.keys(builtInLabels.app_strings), ...serverLabels],
  mod_strings: [
    ...serverModuleLabels,
    ...Object.values(moduleLabels).flatMap((labels) => Object.keys(labels)),
  ],
  app_list_strings: serverLists,
};
