import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { SelectionListView, SelectionSettings } from './selection-list-view';
import type { KnownTag } from './tag-selection-view';

/** One item of a fixed set. Further attributes are the opener's own. */
export interface PickerEntry extends Attributes {
  value: string;
  label: string;
  /** The module whose icon the item shows. */
  module?: string;
}

export interface PickOptions extends SelectionSettings {
  title: string;
  /** The module whose records to choose from ... */
  module?: string;
  /** ... or the fixed set. The preset "staticItems" goes with it. */
  entries?: PickerEntry[];
  /** Settings for the header besides its title. */
  header?: HeaderConfig;
  /** Covers both panes of a tablet. */
  fullScreen?: boolean;
  /** "tag-selection" lets the user type the name of a tag. */
  screen?: 'selection-list' | 'tag-selection';
  /** The tags that are not to be offered. */
  excludeRecords?: KnownTag[];
  /** The choice leads to another one, whose result counts; Back leads from there to this one. */
  next?: (chosen: TarvoBean) => PickOptions;
}

/**
 * Lets the user choose records on a screen of its own: one with a tap, or several until "Done". Gives nothing
 * when the screen is left without a choice.
 *
 *     const records = await pick({ module: 'Accounts', title: 'Assign Account' });
 *     const [account] = records ?? [];
 */
export function pick(options: PickOptions): Promise<TarvoBean[] | null> {
  return new Promise((resolve) => openStep(options, 1, resolve));
}

type Resolve = (records: TarvoBean[] | null) => void;

function openStep(options: PickOptions, depth: number, resolve: Resolve): void {
  const picker = openScreen(options);
  if (!picker) {
    resolve(null);
    return;
  }
  const finish = (records: TarvoBean[]) => {
    const [first] = records;
    if (!first) return;
    if (options.next) {
      openStep(options.next(first), depth + 1, resolve);
    } else {
      resolve(records);
      app.controller.disposeDynamic({ layoutsToDispose: depth });
    }
  };
  if (options.multiselect) {
    picker.onHeaderSaveClick = () => {
      finish(picker.getSelectedModels());
      return true;
    };
  } else {
    picker.on('selection:change', finish);
  }
  // Back from a later step leads to the one before.
  if (depth === 1) picker.on('view:dispose', () => resolve(null));
}

function openScreen({
  title,
  module,
  entries,
  header,
  fullScreen,
  screen = 'selection-list',
  next,
  ...settings
}: PickOptions) {
  const view = app.componentRegistry.getViewClass(screen);
  if (!view) return undefined;
  const [picker] = app.controller.loadScreen({
    view,
    isDynamic: true,
    fullScreen,
    context: entries ? createFixedContext(entries) : new Context({ module }).prepare(),
    headerConfig: { title, save: Boolean(settings.multiselect), cancel: true, ...header },
    initOptions: entries ? { preset: 'staticItems', ...settings } : { ...settings },
  });
  // What is registered under these names is such a list.
  return picker as SelectionListView | undefined;
}

function createFixedContext(entries: PickerEntry[]): Context {
  const collection: BeanCollection = app.data.createBeanCollection(undefined, entries);
  return new Context({ collection, skipFetch: true });
}
