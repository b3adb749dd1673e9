import { omit, union } from 'lodash-es';
import { getHeaderConfig } from '../../app/screens/header-configs';
import type { ScreenLayout } from '../../app/screens/screen-layout';
import type { ScreenOptions, ViewRequest } from '../../app/screens/screen-options';
import { continueComment, type OpenedComment } from '../../fields/commentlog/commentlog-field';
import { ParentField } from '../../fields/parent/parent-field';
import { RelateField } from '../../fields/relate/relate-field';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import { Field } from '../../framework/components/field';
import type { View } from '../../framework/components/view';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context, type ContextAttributes } from '../../framework/records/context';
import { getCopiedFields } from '../../framework/records/copy-rules';
import { fromPlain, toPlain } from '../../framework/records/remembered-values';
import type { Endpoint, SyncCallbacks } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ComponentAction } from '../../ui/component-actions';
import { ContainerView } from '../../ui/container/container-view';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import type { ActionView } from '../../ui/record-actions/record-action';
import { TarvoView } from '../../ui/tarvo-view';
import { getNextPlace } from '../edit/draft-place';
import type { EditView } from '../edit/edit-view';
import { EDITED_FILTER, type EditedFilter } from '../filters/filter-screens';
import { FiltersView } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';
import type { OpenedPost } from '../posts/write-post';
import { canCopyAmounts } from './copy-amounts';
import { checkWhole } from './read-whole';

interface FormRequest extends Pick<ViewRequest, 'headerConfig' | 'initOptions' | 'data'> {
  /** Opens the form again in its place, where it finds its draft. */
  openAgain?: (place: number) => unknown;
  /** Gets the saved record after the form has closed. Otherwise, the app opens the record. */
  onSaved?: (record: TarvoBean) => unknown;
}

declare module '../../framework/records/context' {
  interface ContextAttributes {
    /** The place of a form among those on top of the current screen. */
    place?: number;
    opening?: Opening;
    /** The original of a copy is no longer behind the link of the screen. */
    hasLeftLink?: boolean;
  }
}

/** What has opened a form on top of another screen, as plain data. */
export interface Opening {
  module: string;
  /** All events of a series are edited. */
  series?: SeriesOptions;
  /** The id of a lead that is being converted. The form belongs to a step, or is the conversion itself. */
  conversion?: string;
  /** A post that is being written. */
  post?: OpenedPost;
  /** A comment that is being written in this field. */
  comment?: OpenedComment;
  /** A filter that is being edited. */
  filter?: Partial<SavedFilter>;
  /** The other members are for new records. */
  values?: unknown;
  data?: unknown;
  headerConfig?: FormRequest['headerConfig'];
  /** The form only closes after the save, and the user goes on below. */
  isOnlyClosed?: boolean;
}

/**
 * Opens a form for a new record on top of the current screen. It returns by itself after the app has closed both, unless
 * the request uses views or records that are gone then: such a request has its own `openAgain`.
 */
export async function openForm(
  module: string,
  values: ContextAttributes,
  { onSaved, openAgain, ...options }: FormRequest = {},
): Promise<EditView | undefined> {
  if (!canCreateModule(module)) {
    tellOfRefusal('ERR_CREATE_REFUSED', module);
    return undefined;
  }
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return undefined;
  const { place = getNextPlace() } = values;
  const { headerConfig, data = {} } = options;
  // The form changes the records that it gets.
  const opening: Opening = {
    module,
    values: toPlain({ ...values, place }),
    data: toPlain(data),
    headerConfig,
    isOnlyClosed: onSaved !== undefined,
  };
  const openSame = () => openForm(module, ...fromOpening(opening, { ...options, onSaved }));
  const [screen] = app.controller.loadScreen({
    view,
    baseType: 'edit',
    module,
    action: 'create',
    isDynamic: true,
    // A form that is a part of something else brings its own way to open it again.
    context: new Context({ module, opening, ...values, place }).prepare(),
    openAgain: () => (openAgain ?? openSame)(place),
    ...options,
  });
  const { getEditForm } = await app.areas.load('forms');
  const form = getEditForm(screen);
  if (form && onSaved) closeAfterSave(form, onSaved);
  return form;
}

/** Records and views of that time are gone. */
function fromOpening(
  { values, data }: Opening,
  options: FormRequest,
): [values: ContextAttributes, request: FormRequest] {
  return [membersOf(fromPlain(values)), { ...options, data: membersOf(fromPlain(data)) }];
}

/**
 * Opens a form again that was open when the app was closed. What was to follow the save is forgotten: a record that was
 * created for a field isn't entered there.
 */
export async function openStored(opening: Opening, place: number): Promise<unknown> {
  const { module, series, conversion, post, comment, filter, headerConfig, isOnlyClosed } = opening;
  if (series) return openSeries(module, { ...series, place });
  if (conversion) {
    const { openStepForm, reopenConversion } = await app.areas.load('leadConversion');
    return module === 'Leads' ? reopenConversion(conversion) : openStepForm(module, place);
  }
  if (post) return (await app.areas.load('posts')).continuePost(post);
  if (comment) return continueComment(module, comment);
  if (filter) {
    // Only its editor stores this.
    const entered = app.drafts?.take(app.user.get('id'), EDITED_FILTER)?.parts as EditedFilter | undefined;
    return findFilters()?.openEditor(filter, entered);
  }
  const onSaved = isOnlyClosed ? reloadBelow : undefined;
  return openForm(module, ...fromOpening(opening, { headerConfig, onSaved }));
}

/** The filters of the list that is on show. */
function findFilters(): FiltersView | undefined {
  const screens = app.controller.layoutManager.getLayouts().map((layout) => layout.getMainView());
  const views = screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
  return views.find((view) => view instanceof FiltersView);
}

/** The screen below may show something of the new record. A form there goes on by itself. */
function reloadBelow(): void {
  const layout = app.controller.layoutManager.getRecordLayout();
  const isForm = layout?._components.some((view) => view.isEditView());
  if (!isForm) layout?.loadData({ forceFetch: true });
}

/** The user's rights can have changed while they were offered the form, or before it returns after a sync. */
function tellOfRefusal(label: string, name: string): void {
  const module = app.lang.getModuleName(name, { plural: true });
  const messages = app.lang.get(label, undefined, { module });
  app.alert.show('form_refused', { level: 'warning', messages, autoClose: true });
}

/** Closes a form on top of another screen after saving, and passes its record to the callback. */
function closeAfterSave(form: EditView, take: (record: TarvoBean) => void): void {
  form.skipNavigationAfterSave = true;
  form.on('component:action', ({ name }: ComponentAction) => {
    const { model } = form;
    if (name !== 'edit:view:save' || !model) return;
    const record = model.clone();
    // Let the form finish its own work after the save first.
    setTimeout(() => {
      app.controller.disposeDynamic();
      take(record);
    });
  });
}

/** Opens a form with a copy of the record's current version: the server's, or the user's own if it has yet to be sent. */
export function duplicateRecord(_view: ActionView, record: TarvoBean): void {
  const { module } = record;
  const isOnShow = app.controller.layoutManager.watchShown();
  // Load into a separate record: a reload of the screen's own record would cancel this request.
  const collections = Object.keys(record.getCollectionFields(record.attributes));
  const source = app.data.createBean(module, omit(record.attributes, collections, '_known_lists'));
  source.link = record.link;
  /** The copy is made where the record is now. */
  let hasLeftLink = false;
  source.setOption({ ...record.getOption() }).fetch({
    view: 'edit',
    fields: union(record.getOption()?.fields, getCopiedFields(module)),
    isServerFirst: true,
    apiOptions: {
      onLinkEnd: () => {
        hasLeftLink = true;
      },
    },
    success() {
      if (!isOnShow() || !checkWhole(source)) return;
      if (canCopyAmounts(source)) {
        const { link, parentModule }: ScreenOptions = hasLeftLink ? {} : app.controller.getScreenContext();
        const headerConfig = getHeaderConfig({ baseType: 'edit', create: true, link, parentModule, module });
        openForm(module, { duplicate: true, sourceModel: source, hasLeftLink }, { headerConfig });
        return;
      }
      // The user has opened the menu before the record was loaded.
      const messages = app.lang.get('ERR_NO_VIEW_ACCESS_ACTION');
      app.alert.show('copy_refused', { level: 'warning', messages, autoClose: true });
    },
  });
}

/** Opens the first event of a series, to edit all of its events. */
export async function editSeries(_view: ActionView, { module, id, attributes }: TarvoBean): Promise<void> {
  const { repeat_parent_id: first } = attributes;
  await openSeries(module, { modelId: String(first || id), laterEventId: first ? id : undefined });
}

interface SeriesOptions {
  /** The first event, which has the rule. */
  modelId: string;
  /** The event from which the form was opened. */
  laterEventId?: string;
  place?: number;
}

async function openSeries(module: string, { place: former, ...ids }: SeriesOptions): Promise<void> {
  if (!app.acl.hasAccess('edit', module)) {
    tellOfRefusal('ERR_EDIT_REFUSED', module);
    return;
  }
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return;
  const place = former ?? getNextPlace();
  const model = app.data.createBean(module, { id: ids.modelId });
  if (ids.laterEventId)
    model.setOption({ endpoint: readFirst(model, ids.laterEventId), isServerFirst: true });
  app.controller.loadScreen({
    view,
    baseType: 'edit',
    module,
    isDynamic: true,
    context: new Context({
      ...ids,
      place,
      module,
      model,
      isParentRecurrence: true,
      opening: { module, series: ids } satisfies Opening,
    }).prepare(),
    openAgain: () => openSeries(module, { ...ids, place }),
    headerConfig: {
      title: app.lang.get('LBL_EDIT_ALL_RECURRENCES'),
      save: true,
      cancel: true,
      mainMenu: false,
    },
  });
}

/**
 * Loads the first event of a series. If somebody has deleted it, another one has become the first, and the server's version of
 * the later event names that.
 */
function readFirst(record: TarvoBean, laterEventId: string): Endpoint {
  return (method, _record, { params, apiOptions }, callbacks) => {
    let hasAskedLater = false;
    const read = (id?: string) => {
      let next: string | undefined;
      // Whatever the app learns about a deleted event no longer concerns the form.
      record.set({ id }, { silent: true });
      const heard: SyncCallbacks = {
        ...callbacks,
        success(answer, request) {
          const { repeat_parent_id: first } = membersOf(answer);
          if (first && id === laterEventId) {
            next = String(first);
            return;
          }
          // From now on, the form is about this event.
          record.setOption({ endpoint: undefined, isServerFirst: undefined });
          callbacks.success(answer, request);
        },
        error(error) {
          if (error.isGone && !hasAskedLater) next = laterEventId;
          else callbacks.error(error);
          hasAskedLater = true;
        },
        complete: (request) => (next ? read(next) : callbacks.complete(request)),
      };
      return app.api.records(method, record.module, { id }, params, heard, apiOptions);
    };
    return read(record.id);
  };
}

/** Lets the user create the record to select in a picker. */
export async function createForPicker(
  picker: ActionView & TarvoView,
  { module }: BeanCollection,
): Promise<void> {
  const { field } = picker.options.initOptions ?? {};
  const enter = field instanceof Field ? await rememberPlace(field) : () => {};
  await openForm(
    module,
    { create: true },
    {
      onSaved: (record) => picker.trigger('selection:change', [record]),
      // The form returns without the picker.
      openAgain: (place) => openForm(module, { create: true, place }, { onSaved: enter }),
    },
  );
}

/**
 * Returns a function that enters a record in the same field of the screen below, as if the user had selected it. The field
 * can belong to a line item of a form or to a condition of a filter, which often have fields of the same name.
 */
async function rememberPlace({ name, view }: Field): Promise<(record: TarvoBean) => unknown> {
  const { getEditForm } = await app.areas.load('forms');
  const read = (layout?: ScreenLayout | null) => {
    const screen = layout?.getMainView();
    const form = getEditForm(screen);
    const items = form?.parts instanceof ContainerView ? form.parts : undefined;
    const others = screen instanceof TarvoView ? screen.getAllViews() : [];
    const views: View[] = form && items ? [form, ...items.getViews()] : others;
    return { screen, items, views };
  };
  const layouts = app.controller.layoutManager.getLayouts({ withCovered: true });
  const place = layouts.find((layout) => read(layout).views.includes(view));
  const index = read(place).views.indexOf(view);
  const pane = place?.getDefinition().appendTo;
  return (record) => {
    const { screen, items, views } = read(pane?.layoutRef);
    // Line items have no fields until their tab is shown.
    if (index > 0 && items && screen instanceof SwitchContainerView)
      screen.switchView({ index: screen.getViewIndex(items) });
    const field = views[index]?.getField(name);
    if (field instanceof RelateField) return field.onRelatedItemSelected(record);
    return field instanceof ParentField ? field.setParent(record) : undefined;
  };
}
