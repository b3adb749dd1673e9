import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { Drafts } from '../edit/drafts';
import { TaggedText } from './tagged-text';

/**
 * A post or comment that the server doesn't have yet. It outlives its screen: whoever writes in the same place again goes
 * on with it, unless it was saved or given up.
 */
export class PostDraft {
  static readonly #drafts = new Drafts<PostDraft>();
  text = new TaggedText();
  /** The id that the post has on the server, however often it is sent. */
  newId = generateUUID();

  /** The draft of what the user writes there. */
  static find(post: TarvoBean): PostDraft {
    const userId = app.user.get('id');
    const place = [post.module, post.id, post.link?.bean.id, post.get('parent_id')].join(' ');
    const draft = PostDraft.#drafts.take(userId, place) ?? new PostDraft();
    PostDraft.#drafts.keep(userId, place, draft);
    return draft;
  }

  get isBlank(): boolean {
    return !this.text.text.trim();
  }

  /** The next post begins. Gives the function that brings this one back. */
  end(): () => void {
    const { text, newId } = this;
    this.text = new TaggedText();
    this.newId = generateUUID();
    return () => Object.assign(this, { text, newId });
  }
}
