import { PerUser } from '../../app/stores/per-user';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import type { DraftPlace, KeptDraft } from '../drafts/drafts';
import { type TaggedContent, TaggedText } from './tagged-text';

interface PostParts {
  newId: string;
  content: TaggedContent;
}

/**
 * A post or comment that the server doesn't have yet. It outlives its screen: when the user writes in the same place
 * again, they continue with it, unless it was saved or discarded.
 */
export class PostDraft {
  /** A place can have several drafts: the user may start another one before the server rejects the first. */
  static readonly #drafts = new PerUser<Set<PostDraft>>();
  text = new TaggedText();
  /** The id of the post on the server. It stays the same when the post is sent again. */
  newId = generateUUID();
  /** The draft is being saved after its screen has closed. */
  isOnItsWay = false;
  /** The user is writing it on a screen. */
  isOpen = false;
  readonly #place: string;
  readonly #samePlace: Set<PostDraft>;
  readonly #userId = app.user.get('id');

  constructor(place = '', samePlace = new Set<PostDraft>()) {
    this.#place = place;
    this.#samePlace = samePlace;
    samePlace.add(this);
  }

  /** Returns the draft for the place of this post. */
  static find(post: TarvoBean): PostDraft {
    const userId = app.user.get('id');
    const place = [post.module, post.id, post.link?.bean.id, post.get('parent_id')].join(' ');
    const drafts = PostDraft.#drafts.take(userId, place) ?? new Set();
    PostDraft.#drafts.keep(userId, place, drafts);
    return (
      [...drafts].find(({ isOnItsWay, isOpen }) => !isOnItsWay && !isOpen) ?? new PostDraft(place, drafts)
    );
  }

  get isBlank(): boolean {
    return !this.text.text.trim();
  }

  /** Describes the draft for the case that the phone closes the app. */
  describe(place: DraftPlace): [screen: string, draft: KeptDraft] {
    const { newId, text } = this;
    const labels = { text: app.lang.get('LBL_COMMENT') };
    const parts: PostParts = { newId, content: text.content };
    return [this.#name, { ...place, files: [], labels, values: { text: text.text }, parts }];
  }

  keep(place: DraftPlace): void {
    app.drafts?.keep(this.#userId, ...this.describe(place));
  }

  /** Called when the draft has a screen again. Takes the text from before the phone has closed the app. */
  comeBack(): void {
    if (!this.isBlank) {
      this.#forget();
      return;
    }
    // The user can write another one before the server has the first.
    const sent = [...this.#samePlace].filter(({ isOnItsWay }) => isOnItsWay).map((each) => each.#name);
    const names = [...(app.drafts?.getAll(this.#userId).keys() ?? [])];
    const name = names.find((each) => each.startsWith(this.#prefix) && !sent.includes(each));
    // Only `describe` stores this.
    const kept = name && (app.drafts?.take(this.#userId, name)?.parts as PostParts | undefined);
    if (!kept) return;
    this.newId = kept.newId;
    this.text = new TaggedText(kept.content);
  }

  #forget(): void {
    app.drafts?.take(this.#userId, this.#name);
  }

  get #prefix(): string {
    return `post ${this.#place}`;
  }

  get #name(): string {
    return `${this.#prefix} ${this.newId}`;
  }

  /** Called when the draft is saved or discarded. */
  end(): void {
    this.text = new TaggedText();
    this.#samePlace.delete(this);
    this.#forget();
    app.drafts?.write();
  }
}
