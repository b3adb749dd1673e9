import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { Drafts } from '../edit/drafts';
import { TaggedText } from './tagged-text';

/**
 * A post or comment that the server doesn't have yet. It outlives its screen: when the user writes in the same place
 * again, they continue with it, unless it was saved or discarded.
 */
export class PostDraft {
  /** A place can have several drafts: the user may start another one before the server rejects the first. */
  static readonly #drafts = new Drafts<Set<PostDraft>>();
  text = new TaggedText();
  /** The id of the post on the server. It stays the same when the post is sent again. */
  readonly newId = generateUUID();
  /** The draft is being saved after its screen has closed. */
  isOnItsWay = false;
  readonly #samePlace: Set<PostDraft>;

  constructor(samePlace = new Set<PostDraft>()) {
    this.#samePlace = samePlace;
    samePlace.add(this);
  }

  /** Returns the draft for the place of this post. */
  static find(post: TarvoBean): PostDraft {
    const userId = app.user.get('id');
    const place = [post.module, post.id, post.link?.bean.id, post.get('parent_id')].join(' ');
    const drafts = PostDraft.#drafts.take(userId, place) ?? new Set();
    PostDraft.#drafts.keep(userId, place, drafts);
    return [...drafts].find(({ isOnItsWay }) => !isOnItsWay) ?? new PostDraft(drafts);
  }

  get isBlank(): boolean {
    return !this.text.text.trim();
  }

  /** Called when the draft is saved or discarded. */
  end(): void {
    this.text = new TaggedText();
    this.#samePlace.delete(this);
  }
}
