import { closeKeyboard } from '../app/device/close-keyboard';
import type { HeaderConfig } from '../app/screens/header-config';
import { app } from '../framework/app';
import { Context } from '../framework/records/context';
import type { Attributes } from '../framework/records/model';
import type { Endpoint } from '../framework/records/sync-options';
import type { TarvoBean } from '../framework/records/tarvo-bean';
import type { ViewTypes } from './component-registry';

/** One item of a fixed set. The opener can add its own attributes. */
export interface PickerEntry extends Attributes {
  value: string;
  label: string;
  /** The module whose icon the item shows. */
  module?: string;
}

/** More picker options are declared next to their picker, by declaration merging. */
export interface PickOptions {
  title: string;
  /** The module whose records to offer ... */
  module?: string;
  /** ... or a fixed set of items ... */
  entries?: PickerEntry[];
  /** ... or a function that loads them, when they aren't available yet. */
  endpoint?: Endpoint;
  /** ... or several modules, listed in `getListStateParams`. */
  isMixed?: boolean;
  /** Header settings other than the title. */
  header?: HeaderConfig;
  /** Covers both panes of a tablet. */
  fullScreen?: boolean;
  /** "tag-selection" also lets the user type the name of a tag. */
  screen?: 'selection-list' | 'tag-selection';
  /** Opens a second picker after the first choice. Its result counts; Back returns to the first picker. */
  next?: (chosen: TarvoBean) => PickOptions;
  /**
   * Enters several chosen records on the screen below. This also gets those that the user has only ticked when the screen
   * closes by itself, for example because the session expired.
   */
  take?: (records: TarvoBean[]) => void;
}

type Picker = InstanceType<ViewTypes['selection-list']>;

/**
 * Lets the user choose records on a separate screen: a single one with a tap, or several and then "Done". Returns
 * null when the user leaves without choosing.
 *
 * const records = await pick({ module: 'Accounts', title: 'Choose Account' }); const [account] = records ?? [];
 */
export async function pick(options: PickOptions): Promise<TarvoBean[] | null> {
  const opener = document.activeElement;
  // Make sure that the form gets the typed text. Not every browser fires a change event when an input leaves the
  // page.
  closeKeyboard();
  const records = await new Promise<TarvoBean[] | null>((resolve) => openStep(options, 1, resolve));
  // Keyboard users continue from this button.
  if (opener instanceof HTMLButtonElement) opener.focus();
  if (records) options.take?.(records);
  return records;
}

type Resolve = (records: TarvoBean[] | null) => void;

async function openStep(options: PickOptions, depth: number, resolve: Resolve): Promise<void> {
  const picker = await openScreen(options);
  if (!picker) {
    resolve(null);
    return;
  }
  const finish = (records: TarvoBean[]) => {
    const [first] = records;
    if (!first && !options.isOptional) return;
    if (first && options.next) {
      // Clear the selection, so that the user can tap the same item again after going back.
      picker.getCurrentList()?.clearSelection();
      openStep({ take: options.take, ...options.next(first) }, depth + 1, resolve);
    } else {
      resolve(records);
      picker.discardChanges();
      app.controller.disposeDynamic({ layoutsToDispose: depth });
    }
  };
  if (isEndedByDone(options)) {
    picker.onHeaderSaveClick = () => {
      finish(picker.getChosenRecords());
      return true;
    };
  } else {
    picker.on('selection:change', finish);
  }
  // Leaving a later step returns to the previous one.
  if (depth === 1) picker.on('view:dispose', () => resolve(null));
}

function isEndedByDone({ multiselect, submitAfterSelect }: PickOptions): boolean {
  return multiselect || submitAfterSelect === false;
}

async function openScreen(options: PickOptions): Promise<Picker | undefined> {
  const { title, module, entries, endpoint, isMixed, header, fullScreen, screen, next, ...settings } =
    options;
  // The module can have its own list for this view.
  const view = await app.areas.loadViewForUser({ baseType: screen ?? 'selection-list', module });
  if (!view) return undefined;
  const isFixedSet = Boolean(entries || endpoint);
  const [picker] = app.controller.loadScreen({
    view,
    isDynamic: true,
    fullScreen,
    context: isFixedSet || isMixed ? createFixedContext(options) : new Context({ module }).prepare(),
    headerConfig: { title, ...(!isEndedByDone(options) && { save: false }), ...header },
    initOptions: { ...(isFixedSet && { preset: 'staticItems' }), ...settings },
  });
  // Every view registered under these names is a picker.
  return picker as Picker | undefined;
}

function createFixedContext({ entries, endpoint, isMixed }: PickOptions): Context {
  if (isMixed) {
    const isStaticModuleList = true;
    const collection = Object.assign(app.data.createMixedBeanCollection(), { isStaticModuleList });
    return new Context({ collection });
  }
  const collection = app.data.createBeanCollection(undefined, entries);
  if (endpoint) collection.setOption({ endpoint });
  return new Context({ collection, skipFetch: !endpoint });
}
