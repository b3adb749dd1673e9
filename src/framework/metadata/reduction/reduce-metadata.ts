import { uniqBy } from 'lodash-es';
import { addBasicFields } from './basic-fields';
import { addCaseArticles } from './case-articles';
import { editAsEnum } from './module-views';
import { dropEmptyLanguage, orderReminderTimes } from './option-lists';
import { reduceModules } from './reduce-modules';
import { getNewModules, type Reduction, type ReductionStep } from './reduction';
import { reduceRelationships } from './relationships';
import { SHARED_TABLE_STEPS } from './shared-tables';
import { dropUnusedLabels } from './unused-labels';
import { completeViews } from './view-fields';

/** Reduces the server's metadata to what the app supports. */
const SERVER_STEPS: ReductionStep[] = [
  ...SHARED_TABLE_STEPS,
  dropEmptyLanguage,
  orderReminderTimes,
  reduceRelationships,
  reduceModules,
];

/** Completes all metadata, including the app's own, for the screens. */
const COMPLETION_STEPS: ReductionStep[] = [
  chooseDashletPeriods,
  addCaseArticles,
  completeModules,
  dropUnusedLabels,
  addBasicFields,
  keepEmailFieldsOnce,
  markModules,
];

/**
 * Converts metadata to the form in which the app stores it. Running it twice gives the same result, so that cached
 * metadata can be set again.
 */
export function reduceMetadata(reduction: Reduction, isFromServer: boolean): void {
  const steps = isFromServer ? [...SERVER_STEPS, ...COMPLETION_STEPS] : COMPLETION_STEPS;
  for (const step of steps) step(reduction);
}

function chooseDashletPeriods({ metadata: { views } }: Reduction): void {
  editAsEnum(views?.forecastdetails?.meta?.timeperiod, {});
  editAsEnum(views?.bubblechart?.meta?.filter_duration);
}

function completeModules(reduction: Reduction): void {
  for (const [name, module] of getNewModules(reduction)) completeViews(module, name, reduction);
}

/** The server lists some fields of e-mails twice, in different forms. Only keep the first one. */
function keepEmailFieldsOnce({ metadata }: Reduction): void {
  const { detail, edit } = metadata.modules?.Emails?.views ?? {};
  for (const panel of [detail?.meta?.panels?.[0], edit?.meta?.panels?.[0]]) {
    if (panel)
      panel.fields = uniqBy(panel.fields, (field) => (typeof field === 'string' ? field : field.name));
  }
}

function markModules(reduction: Reduction): void {
  for (const [, module] of getNewModules(reduction)) module._patched = true;
}
