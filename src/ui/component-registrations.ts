import { AboutView } from '../login/about/about-view';
import { ErrorView } from '../login/about/error-view';
import { TouchIdSetupView } from '../login/biometric/touch-id-setup-view';
import { LoginView } from '../login/screens/login-view';
import type { ComponentRegistry, Registration } from './component-registry';
import { DismissibleAlertView } from './overlays/dismissible-alert-view';

/** The app's views: base type, class, and the module where one has a class of its own. */
const registrations: Registration[] = [
  { baseType: 'alert', cmp: DismissibleAlertView },
  { baseType: 'login', cmp: LoginView },
  { baseType: 'about', cmp: AboutView },
  { baseType: 'error', cmp: ErrorView },
  { baseType: 'touchid-setup', cmp: TouchIdSetupView },
];

/** Enters every view under the name by which others look it up. */
export function registerViews(registry: ComponentRegistry): void {
  for (const registration of registrations) registry.registerComponent(registration);
}
