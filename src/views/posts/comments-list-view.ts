import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { describePost } from './describe-post';
import { writePost } from './write-post';

export interface CommentsListOptions extends TarvoViewOptions {
  /** The post to which the comments belong. */
  parentModel: TarvoBean;
}

const LINK = 'comments';

/** The comments on a post. Shows only the last one until the user asks for the others. */
export class CommentsListView extends StaticView {
  declare options: CommentsListOptions;
  declare collection: BeanCollection;
  override template = 'comments-list';
  override className = 'comments';
  /** What the post said of its comments when the view had them, including those that the user has written here. */
  #known = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .comments__more': this._showMoreComments,
      'click .comments__write': () => this.onCreateCommentItem(this.options.parentModel),
      ...own,
    });
  }

  override initialize(options: CommentsListOptions): void {
    const post = options.parentModel;
    const last = membersOf(post.get('last_comment'));
    options.collection = app.data.createRelatedCollection(post, LINK, last.id ? [last] : []);
    super.initialize(options);
    this.#known = describeComments(post);
    // New comments appear at the top.
    this.collection.orderBy = { field: 'date_entered', direction: 'desc' };
    this.listenTo(this.collection, 'sync', () => this.render());
  }

  override onAfterRender(): void {
    super.onAfterRender();
    app.liveRelativeDates.add(this.$('time').get());
  }

  /** The number of comments that aren't loaded. */
  get _moreCommentsCount(): number {
    const { collection, options } = this;
    const others = Number(options.parentModel.get('comment_count') ?? 0) - collection.length;
    if (!collection.dataFetched) return Math.max(0, others);
    // Colleagues may have added or deleted comments since the post was loaded.
    return collection.hasMoreRecords() ? Math.max(1, others) : 0;
  }

  /** The post has been loaded again since, and colleagues have added or deleted comments. */
  get isOutdated(): boolean {
    return this.#known !== describeComments(this.options.parentModel);
  }

  get comments(): object[] {
    return this.collection.map(describePost);
  }

  /** Also loads the visible comments again: if colleagues have deleted some, the next page alone would skip others. */
  _showMoreComments(): void {
    const { collection } = this;
    collection.fetch({ relate: true, limit: collection.length + collection.getPageSize() });
  }

  onCreateCommentItem(post: TarvoBean): void {
    const comment = app.data.createRelatedBean(post, null, LINK, { parent_id: post.id });
    const options = { relate: true, fields: ['parent_id', 'data'] };
    const save = async () => {
      const others = this.disposed ? 0 : this._moreCommentsCount;
      await saveOnce(comment, options);
      // The stream has loaded again while the user was writing. It shows the comment when they return.
      if (this.disposed) return;
      // An answer that is still on its way would replace the list without the new comment.
      this.collection.abortFetchRequest();
      this.collection.add(comment, { at: 0 });
      // The response may already include the new comment in its count.
      const comment_count = others + this.collection.length;
      post.set({ comment_count, last_comment: { ...comment.attributes } }, { silent: true });
      this.#known = describeComments(post);
      this.render();
    };
    writePost(comment, save, options);
  }
}

function describeComments(post: TarvoBean): string {
  return `${membersOf(post.get('last_comment')).id} ${post.get('comment_count')}`;
}
