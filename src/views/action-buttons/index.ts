import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { actionButtons } from './action-buttons';

export { actionButtons };

/** The actions of buttons that the administrator has defined on the server. */
const buttons: Area = {
  start: () => {
    app.tarvo.actionButtons = actionButtons;
  },
};
export default buttons;
