import { keyBy } from 'lodash-es';
import { closeKeyboard } from '../app/device/close-keyboard';
import type { HeaderConfig } from '../app/screens/header-config';
import { app } from '../framework/app';
import { Context } from '../framework/records/context';
import type { Attributes } from '../framework/records/model';
import type { Endpoint } from '../framework/records/sync-options';
import type { TarvoBean } from '../framework/records/tarvo-bean';
import type { ViewTypes } from './component-registry';

/** One item of a fixed set. Further attributes are the opener's own. */
export interface PickerEntry extends Attributes {
  value: string;
  label: string;
  /** The module whose icon the item shows. */
  module?: string;
}

/** What else a picker can be told is declared beside it, by merging. */
export interface PickOptions {
  title: string;
  /** The module whose records to choose from ... */
  module?: string;
  /** ... or a fixed set ... */
  entries?: PickerEntry[];
  /** ... or what loads it, when it isn't at hand. */
  endpoint?: Endpoint;
  /** ... or several modules, which `extendLoadOptions` names. */
  isMixed?: boolean;
  /** Settings for the header besides its title. */
  header?: HeaderConfig;
  /** Covers both panes of a tablet. */
  fullScreen?: boolean;
  /** "tag-selection" lets the user type the name of a tag. */
  screen?: 'selection-list' | 'tag-selection';
  /** The choice leads to another one, whose result counts; Back leads from there to this one. */
  next?: (chosen: TarvoBean) => PickOptions;
}

type Picker = InstanceType<ViewTypes['selection-list']>;

/**
 * Lets the user choose records on a screen of its own: one with a tap, or several until "Done". Gives null when the
 * screen is left without a choice.
 *
 *     const records = await pick({ module: 'Accounts', title: 'Choose Account' });
 *     const [account] = records ?? [];
 */
export async function pick(options: PickOptions): Promise<TarvoBean[] | null> {
  const opener = document.activeElement;
  // What the user has typed reaches the form: not every browser reports it when the input leaves the page.
  closeKeyboard();
  const records = await new Promise<TarvoBean[] | null>((resolve) => openStep(options, 1, resolve));
  // The next key goes on from there.
  if (opener instanceof HTMLButtonElement) opener.focus();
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
      // After the way back the same item can be tapped again.
      picker.getCurrentList()?.clearSelection();
      openStep(options.next(first), depth + 1, resolve);
    } else {
      resolve(records);
      app.controller.disposeDynamic({ layoutsToDispose: depth });
    }
  };
  if (isEndedByDone(options)) {
    picker.onHeaderSaveClick = () => {
      finish(getChosenRecords(picker, options.module));
      return true;
    };
  } else {
    picker.on('selection:change', finish);
  }
  // Whoever leaves a later step is back at the one before.
  if (depth === 1) picker.on('view:dispose', () => resolve(null));
}

function isEndedByDone({ multiselect, submitAfterSelect }: PickOptions): boolean {
  return multiselect || submitAfterSelect === false;
}

/** What was selected from the start can be further down than the list has come: such a record has only its id. */
function getChosenRecords(picker: Picker, module?: string): TarvoBean[] {
  const known = keyBy(picker.getSelectedModels(), ({ id, cid }) => id ?? cid);
  const ids = picker.getCurrentList()?.getSelectedIds() ?? [];
  return ids.map((id) => known[id] ?? app.data.createBean(module, { id }));
}

async function openScreen(options: PickOptions): Promise<Picker | undefined> {
  const { title, module, entries, endpoint, isMixed, header, fullScreen, screen, next, ...settings } =
    options;
  // The list in it can be the module's own.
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
  // What is registered under these names is such a list.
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
