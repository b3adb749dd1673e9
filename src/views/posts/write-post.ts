import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

const OVERLAY = 'post:save';

/**
 * Lets the user write the text of a new post or comment over the whole screen. It stays open until `save` succeeds, or
 * the user leaves it; an empty text is not saved.
 */
export async function writePost(post: TarvoBean, save: (post: TarvoBean) => Promise<unknown>): Promise<void> {
  const view = await app.areas.loadViewForUser('taggable');
  if (!view) return;
  const context = new Context({ create: true, module: post.module, model: post }).prepare();
  const [screen] = app.controller.loadScreen({
    view,
    context,
    isDynamic: true,
    fullScreen: true,
    isInitialLoadEnabled: false,
    headerConfig: { save: true, saveLabel: app.lang.get('LBL_COMMENT'), cancel: true, mainMenu: false },
  });
  screen?.listenTo(post, 'save', async () => {
    const { value, tags } = post.attributes;
    if (value) {
      post.set({ data: { value, tags } }, { silent: true });
      app.overlayManager.show(OVERLAY);
      try {
        await save(post);
      } catch {
        // The request itself says what went wrong.
        return;
      } finally {
        app.overlayManager.hide(OVERLAY);
      }
    }
    // Whoever has left meanwhile stays where they are.
    if (!screen.disposed) app.controller.goBack();
  });
}
