import { versionCompare } from '../../framework/utils/versions';

/** A control to point at, and what it is for. */
export interface TutorialMark {
  selector: string;
  /** Key of the text. It may name the `brandName`. */
  text: string;
  /** Only on a phone, or only in a browser. */
  show?: 'native' | 'web';
  /** The mark stands at the end of the control in place of its start. */
  fromRight?: boolean;
  /** Pixels by which the mark is moved; across in the direction of reading. */
  vertAdj?: number;
  horizAdj?: number;
  /** Another drawing than the pointing one. */
  customMarker?: 'tutorial-swipe';
}

export interface TutorialStep {
  /** Users who saw the step in an older version of the app see it again. */
  updatedVersion?: number;
  content: TutorialMark[];
}

/**
 * The steps by the screen that shows them: "list" for all modules, "list:Calls" for those named and "list~Calls"
 * for all others.
 */
export const tutorialSteps: Record<string, TutorialStep> = {
  'list~Step1': {
    updatedVersion: 2.7,
    content: [
      { selector: '.menuBtn', text: 'LBL_MOBILE_TUTORIAL_HOME_MENU' },
      // The calendar has its settings there.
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

/** Leaves out what the platform doesn't show. */
export function prepareSteps(steps: Record<string, TutorialStep>, isNative: boolean) {
  const hidden = isNative ? 'web' : 'native';
  const prepared = Object.entries(steps).map(([key, step]): [string, TutorialStep] => [
    key,
    { ...step, content: step.content.filter(({ show }) => show !== hidden) },
  ]);
  return Object.fromEntries(prepared.filter(([, { content }]) => content.length));
}

/** The new step for a screen that fits the module most closely. `viewed` has the version in which each was seen. */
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
