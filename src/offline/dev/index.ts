import { isTestBuild } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { ErrorEmulator } from './error-emulator';

/** Emulates errors for testers. Does nothing in the public build. */
const errorEmulation = {
  start() {
    if (isTestBuild()) app.augment('errorEmulator', new ErrorEmulator(), true);
  },
};
export default errorEmulation;
