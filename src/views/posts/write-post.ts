import type { HeaderConfig } from '../../app/screens/header-config';
import type { OpenAgain } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { rememberValues } from '../../framework/records/remembered-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { PostDraft } from './post-draft';
import { TaggableView } from './taggable-view';

const OVERLAY = 'post:save';

type Save = (post: TarvoBean) => Promise<unknown>;

/**
 * Lets the user write a new post or comment on a full screen. It stays open until `save` succeeds or the user leaves.
 * An empty text isn't saved. `send` saves it without the list that it belongs to: if the app closes both, the screen
 * returns with another list below.
 */
export function writePost(post: TarvoBean, save: Save, send = save): void {
  const draft = PostDraft.find(post);
  const header = { save: true, saveLabel: app.lang.get('LBL_COMMENT'), cancel: true, mainMenu: false };
  const makeValues = rememberValues({ model: post });
  const openAgain = () => {
    const { model } = makeValues();
    if (model) writePost(model, (same) => send(same).then(reloadSoon), send);
  };
  const screen = openScreen(post, header, { draft, openAgain });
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

export interface CommentOptions {
  /** Shows the comment, and saves it. */
  save: Save;
  /** Tells the user that a comment can't be empty. */
  refuseEmpty(): void;
  /** Opens the screen with the draft again, after the app has closed it and the one below. */
  openAgain?: (draft: PostDraft) => unknown;
}

/** Shows the new post on the screen below, once this one has closed. */
function reloadSoon(): void {
  setTimeout(() => app.controller.layoutManager.getRecordLayout()?.loadData({ forceFetch: true }));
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
  const openAgain = () => options.openAgain?.(draft);
  const screen = openScreen(
    comment,
    { title, save: true, saveLabel: 'LBL_DONE_BUTTON_LABEL', cancel: true },
    { draft, openAgain },
  );
  screen?.listenTo(comment, 'save', async () => {
    if (draft.isBlank) {
      options.refuseEmpty();
      return;
    }
    comment.newId = draft.newId;
    draft.isOnItsWay = true;
    app.controller.goBack();
    try {
      await options.save(comment);
      draft.end();
    } catch {
      // The request itself reports the error.
      draft.isOnItsWay = false;
      // Meanwhile, somebody else may have signed in.
      if (app.user.get('id') !== userId || app.navigation.history.returnLater(openAgain)) return;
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
  { draft, openAgain }: { draft?: PostDraft; openAgain?: OpenAgain } = {},
): TaggableView | undefined {
  const [screen] = app.controller.loadScreen({
    view: app.componentRegistry.getViewClass('taggable') ?? TaggableView,
    context: new Context({ create: true, module: model.module, model }).prepare(),
    data: { draft },
    isDynamic: true,
    fullScreen: true,
    isInitialLoadEnabled: false,
    headerConfig,
    openAgain,
  });
  return screen instanceof TaggableView ? screen : undefined;
}
