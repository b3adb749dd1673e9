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
    this.listenTo(this.collection, 'sync', () => this.render());
  }

  /** The number of comments that aren't loaded. */
  get _moreCommentsCount(): number {
    const { length } = this.collection;
    return Math.max(0, Number(this.options.parentModel.get('comment_count') ?? 0) - length);
  }

  get comments(): object[] {
    return this.collection.map(describePost);
  }

  _showMoreComments(): void {
    this.collection.paginate({ relate: true, add: true });
  }

  onCreateCommentItem(post: TarvoBean): void {
    const comment = app.data.createRelatedBean(post, null, LINK, { parent_id: post.id });
    writePost(comment, async () => {
      const others = this._moreCommentsCount;
      await saveOnce(comment, { relate: true, fields: ['parent_id', 'data'] });
      this.collection.add(comment, { at: 0 });
      // The response may already include the new comment in its count.
      post.set({ comment_count: others + this.collection.length }, { silent: true });
      this.render();
    });
  }
}
