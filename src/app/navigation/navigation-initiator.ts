import type { Initiator, NavigationTarget } from '../screens/navigation-target';

/** What can cause a navigation. Views pass theirs along when the user taps something in them. */
export const NavigationInitiator = {
  GENERIC: { name: 'GENERIC' },
  UP: { name: 'UP' },
  BACK: { name: 'BACK' },
  BACK_BUTTON: { name: 'BACK_BUTTON' },
  HOME: { name: 'HOME' },
  SAVE: { name: 'SAVE' },
  DELETE: { name: 'DELETE' },
  RELATE: { name: 'RELATE' },
  LIST: { name: 'LIST' },
  DASHBOARD: { name: 'DASHBOARD' },
  ACTIVITIES_LIST: { name: 'ACTIVITIES_LIST' },
  DASHLET_LIST: { name: 'DASHLET_LIST' },
  ERROR_LOAD_SCREEN: { name: 'ERROR_LOAD_SCREEN' },
  CONFIGURE: { name: 'CONFIGURE' },
} as const satisfies Record<string, Initiator>;

const STEPS_BACK: Initiator[] = [
  NavigationInitiator.UP,
  NavigationInitiator.BACK,
  NavigationInitiator.BACK_BUTTON,
];

/** Up and Back only close the top screen if it lies over others. */
export function isStepBack({ initiator }: NavigationTarget): boolean {
  return initiator !== undefined && STEPS_BACK.includes(initiator);
}
