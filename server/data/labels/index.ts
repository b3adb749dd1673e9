import type { Texts } from '../../module-definition.ts';
import { appTexts } from './app-texts.ts';
import { calendar } from './calendar.ts';
import { callerLabels } from './callers.ts';
import { dashboardLabels } from './dashboards.ts';
import { device } from './device.ts';
import { emailLabels } from './emails.ts';
import { errors } from './errors.ts';
import { general } from './general.ts';
import { listLabels } from './lists.ts';
import { offlineLabels } from './offline.ts';
import { records } from './records.ts';
import { sales } from './sales.ts';
import { settings } from './settings.ts';
import { signIn } from './sign-in.ts';
import { time } from './time.ts';
import { welcomeLabels } from './welcome.ts';

/** The texts of the server's label file that belong to no module. */
export const appStrings: Record<string, Texts> = {
  ...appTexts,
  ...offlineLabels,
  ...general,
  ...records,
  ...sales,
  ...listLabels,
  ...device,
  ...calendar,
  ...dashboardLabels,
  ...settings,
  ...callerLabels,
  ...emailLabels,
  ...errors,
  ...time,
  ...signIn,
  ...welcomeLabels,
};
