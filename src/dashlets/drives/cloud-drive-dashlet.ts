import { explainFailure } from '../../app/errors/take-failure-text';
import { askToTryAgain } from '../../app/utils/ask-to-try-again';
import { getUniqFileName } from '../../app/utils/files';
import { pickFile } from '../../app/utils/pick-file';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { LatestLoad } from '../../framework/utils/latest-load';
import { recordActionManager } from '../../ui/record-actions/record-action-manager';
import { pullToRefreshScroller } from '../../ui/scrolling/pull-to-refresh-scroller';
import type { TarvoView } from '../../ui/tarvo-view';
import type { Visibility } from '../base/dashlet-states';
import { type DashletAction, DashletView, type DashletViewOptions } from '../base/dashlet-view';
import {
  CloudDrive,
  type DriveItem,
  type DrivePage,
  type DriveSorting,
  type FolderOwner,
  type FolderPlace,
} from './cloud-drive';
import { type DriveItemAction, getCloudDriveActions } from './drive-item-actions';
import { notify, showProgress, tryWithNotice } from './drive-notices';
import { type FolderPath, isFolderExisting, isRoot, OWN_ROOT, SHARED_ROOT } from './folder-path';
import { toProvider } from './provider-rules';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'cloud-drive': typeof CloudDriveDashlet;
  }
}

const SORT_LABELS = { name: 'LBL_NAME', modifiedTime: 'LBL_DATE_MODIFIED' };

/** Prepares the data of a row. The dashlet takes the place of a list. */
interface RowProvider {
  prepareItemData(file: TarvoBean, dashlet: TarvoView): object;
}

interface Folder extends FolderPlace, DrivePage {}

/** The folder of a record or a dashboard on an external cloud drive. */
export class CloudDriveDashlet extends DashletView {
  override showsRecords = false;
  override className = 'dashlet cloud-drive';
  override template = 'cloud-drive';
  /** The user chooses between their own files and files that others share. */
  override isManager = true;
  override visibilityLabels = { user: 'LBL_MOBILE_MY_ITEMS', group: 'LBL_MOBILE_DRIVE_SHARED' };
  override isStateDisabled = true;
  override dashletActions: DashletAction[] = [
    { icon: 'actions.createFolder', label: 'LBL_CREATE_FOLDER', handler: () => this.#createFolder() },
    { icon: 'actions.uploadFile', label: 'LBL_MOBILE_DRIVE_UPLOAD', handler: () => this.#uploadFile() },
  ];
  declare drive: CloudDrive;
  items: DriveItem[] = [];
  nextPageToken?: string;
  #sorting: DriveSorting = { fieldName: 'name', direction: 'asc' };
  /** The current path in each drive. The record's own folder loads first. */
  readonly #paths: Partial<Record<Visibility, FolderPath>> = { group: [SHARED_ROOT] };
  readonly #nextPage = new LatestLoad();
  /** The latest load of a folder, pending or finished. */
  #loading?: Promise<void>;
  #removePicker?: () => void;
  /** A folder is being created. */
  #isCreating = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .cloud-drive__crumb': ({ currentTarget }: JQuery.ClickEvent) =>
        this.#open(this.path.slice(0, Number(currentTarget.dataset.index) + 1)),
      'click .cloud-drive__sort': this.#sort,
      'click .cloud-drive__create_path': this.#createPath,
      'click .cloud-drive__more': this.#loadNextPage,
      'click .drive-item__open': this.#openItem,
      'click .drive-item__menu': this.#offerActions,
      ...own,
    });
  }

  override initialize(options: DashletViewOptions): void {
    super.initialize(options);
    pullToRefreshScroller({
      view: this,
      loadBottomHandler: () => {
        if (app.config.infiniteScrollEnabled && this.nextPageToken) this.#loadNextPage();
      },
    });
    this.drive = new CloudDrive(toProvider(this.settings.drive_type), (...request) =>
      this.apiCall(...request),
    );
  }

  get #isShared(): boolean {
    return this.viewState.visibility === 'group';
  }

  get path(): FolderPath {
    return this.#paths[this.#isShared ? 'group' : 'user'] ?? [];
  }

  get #place(): FolderPlace {
    return { path: this.path, isShared: this.#isShared };
  }

  override getChoice(): object {
    return { ...this.#place, sorting: this.#sorting };
  }

  get #owner(): FolderOwner {
    const { parentModel, dashboardId } = this.options;
    return parentModel
      ? { module: parentModel.module, id: parentModel.id }
      : { module: 'Home', id: dashboardId };
  }

  // Template data

  get crumbs(): object[] {
    return this.path.map((entry, index) => ({
      name: entry.name,
      isClickable: isRoot(entry) || isFolderExisting(entry),
      isCurrent: index === this.path.length - 1,
    }));
  }

  get sortings(): object[] {
    const { sortFields, isSharedSortable } = this.drive.rules;
    if (this.#isShared && !isSharedSortable) return [];
    return sortFields.map((fieldName) => {
      const direction = fieldName === this.#sorting.fieldName ? this.#sorting.direction : undefined;
      return { fieldName, label: SORT_LABELS[fieldName], direction, iconKey: `sorting.${direction}` };
    });
  }

  /** Extensions can change what a row shows by replacing the provider, as for lists. */
  get rows(): object[] {
    const provider: RowProvider | undefined = app.listItemDataProviders.storage['cloud-drive-item'];
    return this.items.map((item) => provider?.prepareItemData(this.#toRecord(item), this) ?? {});
  }

  get isFolderMissing(): boolean {
    const folder = this.path.at(-1);
    return folder !== undefined && !isFolderExisting(folder);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // The user can't add anything while the folder is still loading or doesn't exist yet.
    const isFolderThere = this.path.length > 0 && !this.isFolderMissing;
    this.$('.dashlet-options_actions').toggleClass('hide', !isFolderThere);
    // Scroll a long path to its end.
    const [path] = this.$('.cloud-drive__path');
    path?.scrollTo({ left: path.scrollWidth * (getComputedStyle(path).direction === 'rtl' ? -1 : 1) });
  }

  // Loading

  override loadData(): Promise<void> {
    this.#nextPage.drop();
    this.#loading = this.loadContent(
      () => this.#readFolder(),
      ({ path, isShared, items, nextPageToken }) => {
        // When the user returns to their own files, start at the root.
        if (isShared && !this.#isShared) this.#paths.user = [OWN_ROOT];
        this.viewState.visibility = isShared ? 'group' : 'user';
        this.#paths[this.viewState.visibility] = path;
        Object.assign(this, { items, nextPageToken });
        this.render();
        return items.length > 0 || this.isFolderMissing;
      },
    );
    return this.#loading;
  }

  async #readFolder(): Promise<Folder> {
    const known = this.#place;
    const { path, isShared } = known.path.length ? known : await this.drive.findFolderOf(this.#owner);
    const folder = path.at(-1);
    if (folder && !isFolderExisting(folder)) return { path, isShared, items: [] };
    const place = { path: path.length ? path : [isShared ? SHARED_ROOT : OWN_ROOT], isShared };
    return { ...place, ...(await this.drive.loadFiles(place, this.#sorting)) };
  }

  /**
   * Opens another folder. Removes the files of the previous folder at once, so that the user can't mistake them for
   * those of the new one.
   */
  #open(path?: FolderPath): void {
    if (path) this.#paths[this.#isShared ? 'group' : 'user'] = path;
    Object.assign(this, { items: [], nextPageToken: undefined });
    this.render();
    this.loadData();
  }

  override changeVisibility(visibility: Visibility): void {
    this.viewState.visibility = visibility;
    this.#open();
  }

  #sort({ currentTarget }: JQuery.ClickEvent): void {
    const { fieldName, direction } = this.#sorting;
    const { field } = currentTarget.dataset;
    const isTurned = field === fieldName && direction === 'asc';
    this.#sorting = { fieldName: field, direction: isTurned ? 'desc' : 'asc' };
    this.#open();
  }

  async #loadNextPage(): Promise<void> {
    if (this.#nextPage.isRunning) return;
    await tryWithNotice(async () => {
      const load = () => this.drive.loadFiles(this.#place, this.#sorting, this.nextPageToken);
      const page = await this.#nextPage.run(load);
      if (!page || this.disposed) return;
      const position = this.scroll?.position ?? 0;
      this.items = [...this.items, ...page.items];
      this.nextPageToken = page.nextPageToken;
      this.render();
      this.scroll?.scrollTo(0, position);
    }, 'LBL_DRIVE_LOAD_FILES_ERROR');
  }

  override abortActiveRequests(): boolean {
    this.#nextPage.drop();
    return super.abortActiveRequests();
  }

  // Files and folders

  #getItem({ currentTarget }: JQuery.ClickEvent): DriveItem | undefined {
    return this.items[Number(currentTarget.dataset.index)];
  }

  #openItem(event: JQuery.ClickEvent): void {
    const item = this.#getItem(event);
    if (!item) return;
    const { id, name, driveId, isFolder, webViewLink } = item;
    if (isFolder) this.#open([...this.path, { name, folderId: id, driveId, sharedWithMe: this.#isShared }]);
    else if (webViewLink) app.deviceServices.openUrl(webViewLink);
    else notify(this.drive.rules.noLinkLabel, 'warning');
  }

  #offerActions(event: JQuery.ClickEvent): void {
    const item = this.#getItem(event);
    if (!item) return;
    const actions = [...getCloudDriveActions(item), ...this.#getAddedActions(item)];
    const run = async (index: number) => {
      // Except for its folder, a dashboard has its own module.
      const { module = 'Dashboards' } = this.options.parentModel ?? {};
      const subject = { drive: this.drive, item, owner: { ...this.#owner, module } };
      // After a failure, reload as well to show what is really on the drive.
      let hasChanged: unknown = actions[index]?.isDestructive;
      await tryWithNotice(async () => {
        hasChanged = await actions[index]?.run(subject);
      });
      if (hasChanged && !this.disposed) this.loadData();
    };
    const labels = actions.map(({ label }) => app.lang.get(label));
    const destructiveIndex = actions.findIndex(({ isDestructive }) => isDestructive);
    app.dialogs.showActionSheet(labels, { title: item.name, destructiveIndex, onSelectCb: run });
  }

  #toRecord(item: DriveItem): TarvoBean {
    const { module, id } = this.#owner;
    const place = { driveType: this.settings.drive_type, recordModule: module, recordId: id };
    return app.data.createBean(undefined, { ...item, ...place });
  }

  /** The actions of extensions. They get the file as a record, like the actions of other lists. */
  #getAddedActions(item: DriveItem): DriveItemAction[] {
    const model = this.#toRecord(item);
    return recordActionManager
      .getRecordActions({ view: this, model, type: 'cloud-drive-context-menu' })
      .map((action) => ({
        label: action.label ?? '',
        run: async () => recordActionManager.callAction(action, this, model),
      }));
  }

  /** The user can't add files at the top level of the shared files or to a folder that doesn't exist yet. */
  #canAdd(): boolean {
    const folder = this.path.at(-1);
    const isRefused = this.#isShared && folder && isRoot(folder);
    const label = isRefused ? 'LBL_PERMISSION_ERROR' : 'LBL_DRIVE_NO_ROOT_FOLDER';
    const canAdd = !isRefused && folder !== undefined && isFolderExisting(folder);
    if (!canAdd) notify(label, 'info');
    return canAdd;
  }

  async #createFolder(): Promise<void> {
    await this.#create(async () => {
      await this.#loading;
      if (this.disposed || !this.#canAdd()) return;
      const { path } = this;
      const name = await askForName();
      if (name) await this.#makeFolders(() => this.drive.createFolder(path, name));
    });
  }

  async #createPath(): Promise<void> {
    await this.#create(() =>
      this.#makeFolders(async () => {
        const path = await this.drive.createPath(this.path);
        // Only some services return reliable ids for new folders. For the others, look up the path again.
        this.#paths.user = this.drive.rules.findsFoldersByName ? path : undefined;
      }),
    );
  }

  /** Runs one action at a time, so that a second tap doesn't create a second folder. */
  async #create(action: () => Promise<void>): Promise<void> {
    if (this.#isCreating) return;
    this.#isCreating = true;
    await tryWithNotice(action, 'LBL_DRIVE_FOLDER_CREATE_ERROR');
    this.#isCreating = false;
  }

  #makeFolders(make: () => Promise<unknown>): Promise<void> {
    return this.#change(async () => {
      await showProgress('create', make);
      const { delayLabel } = this.drive.rules;
      if (delayLabel) notify(delayLabel, 'info');
      else notify('LBL_DRIVE_FOLDER_CREATED', 'success');
    });
  }

  /** Adds something to the folder and reloads it. */
  async #change(add: () => Promise<void>): Promise<void> {
    try {
      await add();
    } finally {
      // The folder may have changed even if the request failed, because only the response may have been lost.
      if (!this.disposed) await this.loadData();
    }
  }

  async #uploadFile(): Promise<void> {
    if (!this.#canAdd()) return;
    const { path } = this;
    this.#removePicker?.();
    const cleanUp = (removeInput: () => void) => {
      this.#removePicker = removeInput;
    };
    const [file] = await pickFile({ isSingleSelection: true, cleanUp });
    if (!file) return;
    const name = getUniqFileName(file.name, { isCameraOnly: true });
    await tryWithNotice(
      () =>
        this.#addFile(name, async () => {
          const message = await showProgress('create', async () => {
            // Loading the folder finds its drive. The file chooser can't wait for that: web views only open it soon after a tap.
            await this.#loading;
            return this.drive.upload(path, name, file);
          });
          if (message) notify(message, 'success');
        }),
      'LBL_DRIVE_FILE_UPLOAD_ERROR',
    );
  }

  /** The phone may have no other copy of a photo. So the user can send it again, unless only the answer was lost. */
  async #addFile(name: string, upload: () => Promise<void>): Promise<void> {
    const isThere = () => this.items.some((item) => item.name === name);
    try {
      await this.#change(upload);
    } catch (error) {
      if (!(error instanceof HttpError) || error.isRefusal || isThere()) throw error;
      const reason = explainFailure(error);
      const question = `${app.lang.get('LBL_DRIVE_FILE_UPLOAD_ERROR')} ${reason}`;
      if (!reason || !(await askToTryAgain(question))) return;
      // Without a connection, the folder couldn't show whether the file has arrived.
      if (this.isDue && !this.disposed) await this.loadData();
      if (!isThere()) await this.#addFile(name, upload);
    }
  }

  override onDetachFromDom(): void {
    this.#removePicker?.();
    super.onDetachFromDom();
  }
}

/** Returns an empty text if the user cancels or enters no name. */
async function askForName(): Promise<string> {
  let name = '';
  await app.dialogs.showPrompt('', {
    title: app.lang.get('LBL_CREATE_FOLDER'),
    callback: ({ buttonIndex, input1 = '' }) => {
      if (buttonIndex !== 2) return;
      name = input1.trim();
      if (!name) notify('LBL_DRIVE_NAME_EMPTY_ERROR');
    },
  });
  return name;
}
