import { find, flatMap } from 'lodash-es';
import { logError } from '../../app/logger';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Bean } from '../../framework/records/bean';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { getFilterGroups } from '../../views/filters/ready-filters';
import { InnerListView } from '../../views/list/inner-list-view';
import type { CommentsListView } from '../../views/posts/comments-list-view';
import type { DashletViewOptions } from '../base/dashlet-view';
import { ListViewDashlet } from '../lists/list-view-dashlet';
import { activityProvider } from './activity-provider';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'activitystream-dashlet': typeof ActivityStreamDashlet;
  }
}

const MODULE = 'Activities';

/**
 * The posts and actions of colleagues, with comments below each entry. Appears on a dashboard, as a separate screen, or
 * on a tab of a record.
 */
export class ActivityStreamDashlet extends ListViewDashlet {
  override _stringType = 'activitystream-dashlet';
  override template = 'activity-stream';
  override navigationName = NavigationInitiator.ACTIVITIES_LIST;
  /** The comments below each entry, by its id. */
  readonly #comments = new Map<string, CommentsListView>();
  /** The comments that the user has written since the stream was last shown, here or elsewhere. */
  #written: Bean[] = [];

  override initialize(options: DashletViewOptions): void {
    super.initialize(options);
    this.listenTo(app.events, 'data:sync:success', (method: string, record: unknown) => {
      const isNew = method === 'create' && record instanceof Bean;
      if (isNew && record.module === 'Comments') this.#written.push(record);
    });
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .panel__addpost': this.onAddPost, ...own });
  }

  override getViewDefs(options: DashletViewOptions): ViewDefinition[] {
    // On a tab or a separate screen, the stream only has the default settings of its type.
    const settings = options.meta?.view ?? app.metadata.getView(MODULE, 'activitystream-dashlet');
    const listParams = {
      module: MODULE,
      link: options.parentModel && 'activities',
      filter: findFilter(settings?.currentFilterId),
    };
    return [
      {
        ...this.defineList(options, listParams),
        listItemTpl: 'activity-item',
        listItemDataProvider: activityProvider.name,
        isConfigurableListEnabled: false,
        contextMenuDisabled: true,
      },
    ];
  }

  get #list(): InnerListView | undefined {
    const [list] = this.getViews();
    return list instanceof InnerListView ? list : undefined;
  }

  override createView(definition: ViewDefinition): TarvoView {
    const list = super.createView(definition);
    const showComments = () => this.#showComments().catch(logError);
    this.listenTo(list, 'view:after:render', () => {
      this.#endOldComments();
      showComments();
    });
    if (list.collection) {
      // New posts appear at the top. Sort by date, so that they stay there after the next load.
      list.collection.orderBy = { field: 'date_entered', direction: 'desc' };
      this.listenTo(list.collection, 'change data:sync:complete', showComments);
    }
    return list;
  }

  /** The list has its own context, but the screen around it knows when the posts are outdated. */
  override async loadData(options?: ReloadOptions): Promise<void> {
    const { collection } = this;
    if (collection && !collection.dataFetched) {
      collection.dataFetched = true;
      this.#list?.context.resetLoadFlag();
    }
    await super.loadData(options);
  }

  /** The same comments appear in the streams of all records, of one record, and on dashboards. */
  override onAfterShow(): void {
    super.onAfterShow();
    const written = this.#written;
    this.#written = [];
    if (!written.some((record) => this.#lacks(record))) return;
    this.#list?.context.resetLoadFlag();
    this.loadData().catch(logError);
  }

  #lacks(comment: Bean): boolean {
    const comments = this.#comments.get(String(comment.get('parent_id')));
    return comments !== undefined && !comments.collection?.get(comment.id);
  }

  // Comments

  /**
   * Adds the comments below their entries, also after the entries were redrawn: at once if possible, because the list measures
   * its entries then to keep its place.
   */
  async #showComments(): Promise<void> {
    const place = { baseType: 'list', module: 'Comments' } as const;
    if (!app.areas.hasLoaded([place])) await app.areas.loadViews([place]);
    // An extension's list takes the same options.
    const name = app.componentRegistry.findViewClass(place) as typeof CommentsListView;
    const list = this.#list;
    if (!list || this.disposed) return;
    for (const entry of list.$('.activitystream-item').get()) {
      const parentModel = list.collection.get(entry.dataset.id);
      if (!parentModel?.id || entry.querySelector('.comments')) continue;
      const comments =
        this.#comments.get(parentModel.id) ?? app.view.createView({ name, module: 'Comments', parentModel });
      this.#comments.set(parentModel.id, comments);
      entry.append(comments.el);
      comments.render();
      // The listeners were removed together with the old entry.
      comments.delegateEvents();
    }
    app.liveRelativeDates.add(list.$('.activitystream-item time').get());
    list.reflowScroller();
  }

  /** The posts have been loaded again. Comments stay open below those that still have the same ones. */
  #endOldComments(): void {
    for (const [id, comments] of this.#comments) {
      const isOfPost = this.#list?.collection.get(id) === comments.options.parentModel;
      if (isOfPost && !comments.isOutdated) continue;
      comments.dispose();
      this.#comments.delete(id);
    }
  }

  // Posts

  /** Lets the user write a post. On the stream of a record, the post belongs to that record. */
  async onAddPost(): Promise<void> {
    const { parentModel } = this.options;
    const about = parentModel && { parent_id: parentModel.id, parent_type: parentModel.module };
    const posts = await app.areas.loadForUser('posts');
    const fields = ['activity_type', 'data', ...Object.keys(about ?? {})];
    const save = async (post: TarvoBean) => {
      await saveOnce(post, { fields });
      this.#list?.collection.add(post, { at: 0 });
      this.#list?.render();
    };
    posts?.writePost(app.data.createBean(MODULE, about), save, { fields });
  }

  protected override _dispose(): void {
    for (const comments of this.#comments.values()) comments.dispose();
    super._dispose();
  }
}

/** Returns the conditions of one of the stream's filters. */
function findFilter(id: unknown) {
  const filters = flatMap(Object.values(getFilterGroups(MODULE)), (group) => group?.filters ?? []);
  return id ? find(filters, { id: String(id) })?.filter_definition : undefined;
}
