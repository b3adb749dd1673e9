import { versionCompare } from '../../framework/utils/versions';

/** A control to point at, and the explanation. */
export interface TutorialMark {
  selector: string;
  /** Label key of the text, which can contain the `brandName`. */
  text: string;
  /** Show only on a phone, or only in a browser. */
  show?: 'native' | 'web';
  /** Places the mark at the end of the control instead of its start. */
  fromRight?: boolean;
  /** Offset of the mark in pixels. The horizontal offset follows the reading direction. */
  vertAdj?: number;
  horizAdj?: number;
  /** Replaces the default pointing mark. */
  customMarker?: 'tutorial-swipe';
}

export interface TutorialStep {
  /** The app version in which the step changed. Users who saw an older version see it again. */
  updatedVersion?: number;
  content: TutorialMark[];
}

/** The steps by screen: "list" for all modules, "list:Calls" for the listed ones and "list~Calls" for all others. */
export const tutorialSteps: Record<string, TutorialStep> = {
  'list~Step1': {
    updatedVersion: 2.7,
    content: [
      { selector: '.menuBtn', text: 'LBL_MOBILE_TUTORIAL_HOME_MENU' },
      // In the calendar this button opens the settings.
      { selector: '.createBtn:not(:has(.icon-cog))', text: 'LBL_MOBILE_TUTORIAL_HOME_PLUS' },
    ],
  },
  list: {
    updatedVersion: 2.7,
    content: [
      {
        selector: '.list-item.has-drag-menu',
        text: 'LBL_MOBILE_TUTORIAL_HOME_SWIPE',
        show: 'native',
        fromRight: true,
        vertAdj: 5,
        horizAdj: -50,
        customMarker: 'tutorial-swipe',
      },
    ],
  },
  'detail~TxLog~Dashboards': {
    updatedVersion: 2.7,
    content: [
      {
        selector: '.bizcard .goedit-icon',
        text: 'LBL_MOBILE_TUTORIAL_DETAIL_EDIT_ACTION',
        // The icon is smaller than the mark around it.
        vertAdj: -14,
        horizAdj: -14,
      },
    ],
  },
};

/** Removes the marks that don't apply to the platform. */
export function prepareSteps(steps: Record<string, TutorialStep>, isNative: boolean) {
  const hidden = isNative ? 'web' : 'native';
  const prepared = Object.entries(steps).map(([key, step]): [string, TutorialStep] => [
    key,
    { ...step, content: step.content.filter(({ show }) => show !== hidden) },
  ]);
  return Object.fromEntries(prepared.filter(([, { content }]) => content.length));
}

/**
 * Returns the new step that best matches the screen and its module. `viewed` contains the version in which the user
 * saw each step.
 */
export function chooseStep(
  steps: Record<string, TutorialStep>,
  viewed: Record<string, string>,
  name: string,
  module = '',
): string | undefined {
  const rank = (key: string) => (key.includes(':') ? 2 : key.includes('~') ? 1 : 0);
  return Object.keys(steps)
    .filter((key) => key.split(/[:~]/)[0]?.toLowerCase() === name.toLowerCase() && appliesTo(key, module))
    .filter((key) => isNewStep(steps[key], viewed[key]))
    .sort((a, b) => rank(b) - rank(a))[0];
}

function appliesTo(key: string, module: string): boolean {
  if (key.includes(':')) return key.split(':').includes(module);
  return !key.split('~').includes(module);
}

export function isNewStep(step: TutorialStep | undefined, seenIn: string | undefined): boolean {
  return !seenIn || versionCompare(seenIn, String(step?.updatedVersion ?? 0), '<');
}
