import type { ViewClass } from '../framework/components/view-manager';

/*
 * Views that the app does without so far, and that menus, actions and fields ask for already. Whoever adds one
 * declares it in its own module, as every other view is, and takes it out of here.
 */

declare module './component-registry' {
  interface ViewTypes {
    'runtime-filters-item': ViewClass;
  }
}
