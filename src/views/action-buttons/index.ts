import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { actionButtons } from './action-buttons';

export { actionButtons };

/** What the buttons do that the server's administrator has made. */
const buttons: Area = {
  start: () => {
    app.tarvo.actionButtons = actionButtons;
  },
};
export default buttons;
