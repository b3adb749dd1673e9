import { about } from './about';
import { actions } from './actions';
import { calendar } from './calendar';
import { dashlets } from './dashlets';
import { dates } from './dates';
import { device } from './device';
import { editing } from './editing';
import { errors } from './errors';
import { fields } from './fields';
import { files } from './files';
import { filters } from './filters';
import { general } from './general';
import { lists } from './lists';
import { login } from './login';
import { maps } from './maps';
import { menus } from './menus';
import { moduleLabels } from './module-labels';
import { offline } from './offline';
import { overlays } from './overlays';
import { pickers } from './pickers';
import { records } from './records';
import { sales } from './sales';
import { serverLabels, serverLists, serverModuleLabels } from './server-labels';
import { settings } from './settings';
import { validation } from './validation';

/** The app's own texts, for the time before the first sync and where a server has none. */
export const builtInLabels = {
  app_strings: {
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
