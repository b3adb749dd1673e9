import { mapValues } from 'lodash-es';
import { builtInLabels } from '../../../src/strings/built-in-labels.ts';
import type { Texts } from '../../module-definition.ts';
import { texts } from '../../modules/texts.ts';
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

/** German texts by key. Where the English one differs from the app's own in `src/strings/`, both are given. */
const labels: Record<string, Texts | string> = {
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

const english: Record<string, string> = builtInLabels.app_strings;

/** The texts of the server's label file that belong to no module. */
export const appStrings: Record<string, Texts> = mapValues(labels, (text, key) =>
  typeof text === 'string' ? texts(english[key] ?? text, text) : text,
);
