import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { recordsFromPlain, toPlain } from '../../framework/records/remembered-values';
import { type SaveOnceOptions, saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getPlaceOnTop, openOnTop, reloadBelow, returnTo } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import { PostDraft } from './post-draft';
import { TaggableView } from './taggable-view';

const OVERLAY = 'post:save';

type Save = (post: TarvoBean) => Promise<unknown>;

/** A post that is being written, as plain data, and how it is saved. */
export interface OpenedPost {
  post: unknown;
  options: SaveOnceOptions;
}

/**
 * Lets the user write a new post or comment on a full screen. It stays open until `save` succeeds or the user leaves.
 * An empty text isn't saved. The options suffice to save it without the list that it belongs to: if the app closes both, the
 * screen returns with another list below.
 */
export function writePost(post: TarvoBean, save: Save, options: SaveOnceOptions): void {
  const draft = PostDraft.find(post);
  const header = { save: true, saveLabel: app.lang.get('LBL_COMMENT'), cancel: true, mainMenu: false };
  const opened: OpenedPost = { post: toPlain(post), options };
  const screen = openScreen(post, header, { module: post.module, post: opened }, draft);
  screen?.listenTo(post, 'save', async () => {
    if (!draft.isBlank) {
      const { value, tags } = post.attributes;
      post.newId = draft.newId;
      post.set({ data: { value, tags } }, { silent: true });
      app.overlayManager.show(OVERLAY);
      screen.setBusy(true);
      try {
        await save(post);
      } catch {
        // The request itself reports the error.
        return;
      } finally {
        app.overlayManager.hide(OVERLAY);
        screen.setBusy(false);
      }
      draft.end();
    }
    // The session may have ended in the meantime, and closed the screen.
    if (!screen.disposed) app.controller.goBack();
  });
}

/** Opens the screen again after the app has closed it and the list below. */
export function continuePost({ post, options }: OpenedPost): void {
  // The list is on show once this screen has closed.
  const save = (same: TarvoBean) => saveOnce(same, options).then(() => setTimeout(reloadBelow));
  for (const same of recordsFromPlain(post)) writePost(same, save, options);
}

export interface CommentOptions {
  /** Shows the comment, and saves it. */
  save: Save;
  /** Tells the user that a comment can't be empty. */
  refuseEmpty(): void;
  /** How the screen opens again after the app has closed it and the one below. */
  opening: Opening;
}

/**
 * Lets the user write a comment. The screen closes immediately, and opens again with the text if saving fails: after the
 * next sign-in, if the session has ended.
 */
export function writeComment(
  comment: TarvoBean,
  options: CommentOptions,
  draft = PostDraft.find(comment),
): void {
  const title = app.lang.get('LBL_COMMENT_ADD');
  const userId = app.user.get('id');
  const screen = openScreen(
    comment,
    { title, save: true, saveLabel: 'LBL_DONE_BUTTON_LABEL', cancel: true },
    options.opening,
    draft,
  );
  screen?.listenTo(comment, 'save', async () => {
    if (draft.isBlank) {
      options.refuseEmpty();
      return;
    }
    comment.newId = draft.newId;
    const place = getPlaceOnTop(screen);
    // The phone can close the app before the answer.
    if (place) draft.keep(place);
    draft.isOnItsWay = true;
    app.controller.goBack();
    try {
      await options.save(comment);
      draft.end();
    } catch {
      // The request itself reports the error.
      draft.isOnItsWay = false;
      // Meanwhile, somebody else may have signed in.
      if (app.user.get('id') !== userId) return;
      if (place && app.navigation.history.returnLater(returnTo(place))) return;
      writeComment(comment, options, draft);
    }
  });
}

/** Shows the full text of a comment. */
export function showComment(comment: TarvoBean): void {
  openScreen(comment, { title: app.lang.get('LBL_COMMENT_VIEW'), save: false, cancel: true });
}

function openScreen(
  model: TarvoBean,
  headerConfig: HeaderConfig,
  opening?: Opening,
  draft?: PostDraft,
): TaggableView | undefined {
  const request = {
    view: app.componentRegistry.getViewClass('taggable') ?? TaggableView,
    context: new Context({ create: true, module: model.module, model }).prepare(),
    data: { draft },
    fullScreen: true,
    isInitialLoadEnabled: false,
    headerConfig,
  };
  const [screen] = opening
    ? openOnTop(opening, request)
    : app.controller.loadScreen({ ...request, isDynamic: true });
  return screen instanceof TaggableView ? screen : undefined;
}
