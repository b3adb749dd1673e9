import { isTestBuild } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { ErrorEmulator } from './error-emulator';

/** What makes errors for testers. In the build for everybody it does nothing. */
const errorEmulation = {
  start() {
    if (isTestBuild()) app.augment('errorEmulator', new ErrorEmulator(), true);
  },
};
export default errorEmulation;
