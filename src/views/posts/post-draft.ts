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
  /** Several at a place when the user has begun another one before the server has refused the first. */
  static readonly #drafts = new Drafts<Set<PostDraft>>();
  text = new TaggedText();
  /** The id that the post has on the server, however often it is sent. */
  readonly newId = generateUUID();
  /** It is being saved after its screen has closed. */
  isOnItsWay = false;
  readonly #samePlace: Set<PostDraft>;

  constructor(samePlace = new Set<PostDraft>()) {
    this.#samePlace = samePlace;
    samePlace.add(this);
  }

  /** The draft of what the user writes there. */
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

  /** It was saved or given up. */
  end(): void {
    this.text = new TaggedText();
    this.#samePlace.delete(this);
  }
}
