import type { Area } from '../../ui/areas/area';
import { TouchIdSetupView } from './touch-id-setup-view';

export { confirmPassword } from './confirm-password';

/** Turning on the sign-in with a fingerprint or face. */
const biometrySetup: Area = {
  views: [{ baseType: 'touchid-setup', cmp: TouchIdSetupView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default biometrySetup;
