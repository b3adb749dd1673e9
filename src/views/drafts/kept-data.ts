import { app } from '../../framework/app';
import { type DraftPlace, describeScreen, NOWHERE } from './drafts';

/**
 * Plain data that opens no screen, but that the app asks for when the user returns to its place, such as the unfinished run of a
 * button. It outlives the screen and the app itself, and ends when the user signs out.
 */
export class KeptData<Data> {
  readonly #place: readonly [userId: string | undefined, name: string];
  readonly #modules: string[];

  /** The data can have values of these modules. */
  constructor(name: string, ...modules: string[]) {
    this.#place = [app.user.get('id'), name];
    this.#modules = modules;
  }

  get(): Data | undefined {
    const [userId, name] = this.#place;
    // Only `keep` stores something under this name.
    return app.drafts?.getAll(userId).get(name)?.parts as Data | undefined;
  }

  /** Resolves when the phone has it. If the app is closed meanwhile, it opens with the given screen again. */
  async keep(data: Data, screen?: Pick<DraftPlace, 'address' | 'module' | 'isNew'>): Promise<void> {
    const place = { ...NOWHERE, ...screen, otherModules: this.#modules };
    app.drafts?.keep(...this.#place, describeScreen(place, data));
    await app.drafts?.write();
  }

  async end(): Promise<void> {
    app.drafts?.take(...this.#place);
    await app.drafts?.write();
  }
}
