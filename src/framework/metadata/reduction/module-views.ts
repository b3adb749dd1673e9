import { cloneDeep, pickBy } from 'lodash-es';
import { membersOf } from '../../utils/members';
import type { ComponentEntry, ModuleMetadata, ViewField, ViewMetadata } from '../metadata-types';
import type { Reduction } from './reduction';

type Views = Record<string, ComponentEntry<ViewMetadata>>;

/** Views of a module that the app uses for a screen or a part of it. */
const SUPPORTED_VIEWS = [
  'list',
  'detail',
  'edit',
  'forecast-pipeline',
  'dupecheck-list',
  'quote-data-group-list',
  'quote-data-grand-totals-footer',
  'quote-data-group-footer',
  'dashlet-inbox',
  'docusign-envelopes-list',
  'docusign-drafts-list',
  'notificationSettings',
];

/** Modules that use the app's own views if the server has none. */
const MODULES_WITH_BUILT_IN_VIEWS = ['Quotes', 'ProductBundles', 'Products', 'ProductBundleNotes'];

/** A reminder is on if it has a time, so the fields for the check boxes aren't shown. */
const REMINDERS = ['reminder', 'email_reminder'];

/** Keeps the views that the app shows, without the parts that it doesn't use. */
export function reduceViews(module: ModuleMetadata, name: string, reduction: Reduction): void {
  const views =
    name === 'Activities' ? getActivityViews(reduction) : getSupportedViews(module, name, reduction);
  showPipelinePeriod(views['forecast-pipeline']);
  dropReminderChecks(views.edit);
  if (name !== 'Forecasts') for (const { meta } of Object.values(views)) if (meta) keepFirstPanel(meta);
  module.views = views;
}

function getSupportedViews({ views }: ModuleMetadata, name: string, { base }: Reduction): Views {
  const builtIn = MODULES_WITH_BUILT_IN_VIEWS.includes(name) ? base.modules?.[name]?.views : undefined;
  return { ...cloneDeep(builtIn), ...pickBy(views, (_view, key) => SUPPORTED_VIEWS.includes(key)) };
}

/** The activity stream has its own screens, which can't use the server's views. */
function getActivityViews({ base, config }: Reduction): Views {
  const views = cloneDeep(base.modules?.Activities?.views) ?? {};
  Object.assign(membersOf(views['activitystream-dashlet']?.meta?.view), {
    limit: config.fetchLimit.activities,
  });
  return views;
}

function showPipelinePeriod(pipeline?: ComponentEntry<ViewMetadata>): void {
  if (!pipeline) return;
  delete pipeline.meta?.panels;
  editAsEnum(pipeline.meta?.timeperiod);
}

/** Shows the first field of a dashlet's settings as a dropdown. */
export function editAsEnum(settings: unknown, more: ViewField = { view: 'edit' }): void {
  const first: unknown = Array.isArray(settings) ? settings[0] : undefined;
  if (first) Object.assign(first, { type: 'enum' }, more);
}

function dropReminderChecks(edit?: ComponentEntry<ViewMetadata>): void {
  for (const field of edit?.meta?.panels?.[0]?.fields ?? []) {
    if (typeof field === 'string' || !REMINDERS.includes(field.name ?? '')) continue;
    const isShown = (entry: string | ViewField) => getName(entry) !== `${field.name}_checked`;
    field.fields = field.fields?.filter(isShown);
    field.related_fields = field.related_fields?.filter(isShown);
  }
}

function getName(entry: string | ViewField): string | undefined {
  return typeof entry === 'string' ? entry : entry.name;
}

function keepFirstPanel(meta: ViewMetadata): void {
  delete meta.templateMeta;
  const [first] = meta.panels ?? [];
  if (!first) return;
  delete first.label;
  meta.panels = [first];
}
