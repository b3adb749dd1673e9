/*
 * Turns the `subpanel_setup` of a module into the components of its `subpanels` layout. Ordinary
 * entries and the parts of collections are converted separately, each with a sort position; the
 * two lists are then sorted together and the positions dropped. An ordinary entry is kept only if
 * the user may see it and its link leads to a relationship in the metadata, so the relationships
 * have to be there before this runs. Besides the module, this changes shared data: it marks labels
 * as used and adds titles to `mod_strings`.
 */
import { isEmpty, omit, pickBy, sortBy } from 'lodash-es';
import { app } from '../../app';
import { lookUp } from '../look-up';
import type { LegacySubpanel, ModuleMetadata, Subpanel } from '../metadata-types';
import { getUnsupportedModules, type Reduction } from './reduction';

interface Rights {
  creatable: boolean;
  linkable: boolean;
}

/** A converted subpanel and its position. */
interface Placed {
  /**
   * Lower numbers come first. The position is only for sorting and doesn't get into the subpanel.
   */
  order: number;
  subpanel: Subpanel;
}

/** Subpanels that combine several modules. The app shows each module separately. */
const COLLECTIONS = ['activities', 'history'];
/**
 * Parts count down from here: the first gets -1000, the second -1001. Ordinary subpanels have to
 * stay above this to come later.
 */
const COLLECTION_ORDER = -1000;

/**
 * `convert` removes these after the code here has read what it needs from them.
 */
const LEGACY_MEMBERS = [
  'add_subpanel_data',
  'set_subpanel_data',
  'top_buttons',
  'panel_definition',
  'sort_by',
  'sort_order',
  'subpanel_name',
  'title_key',
  'get_subpanel_data',
  'order',
];

/** Converts the subpanels of older servers to the current format. */
export function convertLegacySubpanels(module: ModuleMetadata, name: string, reduction: Reduction): void {
  // Without a predicate, `pickBy` drops falsy entries, so the code below can read members of each
  // entry. If none is left, the module stays as it is.
  const setup = pickBy(module.subpanels?.subpanel_setup);
  if (isEmpty(setup)) return;
  const placed = [...convertOwn(setup, module, name, reduction), ...splitCollections(setup, name, reduction)];
  // The sort is stable, so entries with the same position keep the order in which they were
  // placed.
  const components = sortBy(placed, 'order').map(({ subpanel }) => subpanel);
  // Replaces a `subpanels` layout that is there already, but keeps the module's other layouts.
  module.layouts = { ...module.layouts, subpanels: { meta: { components } } };
  delete module.subpanels;
}

function convertOwn(
  setup: Record<string, LegacySubpanel>,
  module: ModuleMetadata,
  name: string,
  reduction: Reduction,
): Placed[] {
  const own = Object.entries(setup).filter(([key]) => !COLLECTIONS.includes(key));
  return own.flatMap(([key, legacy]) => {
    const rights = getRights(legacy, name, reduction);
    const link = findLink(legacy, module, reduction);
    // A subpanel that is hidden on purpose has no rights and isn't reported; only a missing link
    // is an error.
    if (rights && !link) reportInvalid(`${name}.${key}`, legacy, reduction);
    if (!rights || !link) return [];
    reduction.labels.markModuleLabel(name, legacy.title_key);
    const order = legacy.order ?? 0;
    // With a `panel_definition`, the order counts backwards: -10 becomes 10 and comes before an
    // entry with 20.
    return {
      order: legacy.panel_definition ? -order : order,
      subpanel: convert(legacy, link, legacy.title_key, rights),
    };
  });
}

/**
 * The link, label and rights come last in the object, so they win over members of the same name in
 * the old entry.
 */
function convert(legacy: LegacySubpanel, link: string, label: string | undefined, rights: Rights): Subpanel {
  return { ...omit(legacy, LEGACY_MEMBERS), context: { link }, label, ...rights };
}

/** What the user may do in the subpanel. Returns nothing if the app doesn't show it. */
function getRights(legacy: LegacySubpanel, name: string, { config }: Reduction): Rights | undefined {
  const { module, panel_definition, canCreate = true, canLink = true } = legacy;
  // Participants of a meeting or call can be linked whatever the buttons and the configuration
  // say, but users can't be created there.
  if (['Meetings', 'Calls'].includes(name) && ['Users', 'Leads', 'Contacts'].includes(module)) {
    return { creatable: module !== 'Users', linkable: true };
  }
  if (panel_definition && module === 'Users') return undefined;
  // Entries with a `panel_definition` express rights through their buttons, so no buttons means no
  // rights. Others have flags that count as true if missing.
  const mayCreate = panel_definition ? hasButton(legacy, 'Create') : canCreate;
  const mayLink = panel_definition ? hasButton(legacy, 'Select') : canLink;
  return {
    creatable: mayCreate && !config.modules.nonCreatableModules.includes(module),
    linkable: mayLink && !config.modules.nonLinkableModules.includes(module),
  };
}

function hasButton({ top_buttons = [] }: LegacySubpanel, action: string): boolean {
  // A button without a class counts for every action. "TopCreateButton" allows "Create" but not
  // "Select".
  return top_buttons.some(({ widget_class }) => !widget_class || widget_class.includes(action));
}

/** The link to the subpanel's records, if the module and the relationship have it. */
function findLink(
  legacy: LegacySubpanel,
  { fields = {} }: ModuleMetadata,
  { metadata }: Reduction,
): string | undefined {
  const { get_subpanel_data = '', set_subpanel_data = '' } = legacy;
  // A getter such as "function:find" names a function and not a link, so the link is taken from
  // the setter.
  const link = get_subpanel_data.startsWith('function:') ? set_subpanel_data : get_subpanel_data;
  // Goes from the link field to its relationship, and returns the link's name only if both exist.
  return lookUp(metadata.relationships, lookUp(fields, link)?.relationship ?? '') && link;
}

function reportInvalid(path: string, { module }: LegacySubpanel, { metadata }: Reduction): void {
  // A link to a module that the metadata doesn't contain is no surprise, so only links to existing
  // modules are logged.
  if (lookUp(metadata.modules, module)) app.logger.error(`Invalid ${path} subpanel`);
}

/** Creates a subpanel for each module of a collection, in reverse order and before all others. */
function splitCollections(
  setup: Record<string, LegacySubpanel>,
  name: string,
  reduction: Reduction,
): Placed[] {
  // Starts with the unsupported modules, so one set excludes these and also modules that an
  // earlier entry has shown, even in the other collection.
  const shown = new Set(getUnsupportedModules(reduction));
  return COLLECTIONS.flatMap((collection) => {
    const entries = Object.entries(setup[collection]?.collection_list ?? {}).filter(
      ([key, { module, generate_select }]) => {
        // An entry with the same key in the setup itself takes precedence over the part of the
        // collection.
        const isNew = !Object.hasOwn(setup, key) && !generate_select && !shown.has(module);
        if (isNew) shown.add(module);
        return isNew;
      },
    );
    return entries.map(([, legacy], index) => ({
      order: COLLECTION_ORDER - index,
      subpanel: convertPart(legacy, name, reduction),
    }));
  });
}

function convertPart(legacy: LegacySubpanel, name: string, { metadata, config }: Reduction): Subpanel {
  const { module, get_subpanel_data: link = '' } = legacy;
  // The link "tasks" gives LBL_TASKS_SUBPANEL_TITLE.
  const label = `LBL_${link.toUpperCase()}_SUBPANEL_TITLE`;
  const creatable = !config.modules.nonCreatableModules.includes(module);
  // The module's name is only a fallback title: existing texts are spread after it and win.
  metadata.mod_strings = {
    ...metadata.mod_strings,
    [name]: { [label]: module, ...metadata.mod_strings?.[name] },
  };
  return convert(legacy, link, label, { creatable, linkable: false });
}
