import type { EventHandler } from 'backbone';
import { union } from 'lodash-es';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewAction, ViewDefinition, ViewSlot } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { EditView } from './edit-view';
import { revealFirstError } from './field-errors';
import { copyForDuplicate } from './new-record';
import { onStart } from './unsaved-form';

/**
 * An edit screen with tabs. The first tab has the record's form, the others show data that is saved with it. The form
 * does all the work: it loads the record, saves everything, and asks before the user leaves.
 */
export abstract class EditTabsView extends SwitchContainerView {
  override _stringType = 'edit';
  override className = 'view__edit-tabs';
  override viewSwitcher: SwitchContainerView['viewSwitcher'] = SwitchContainerView.SwitcherTypes.TABS;

  #form?: EditView;

  /** The other tabs can change values of the record, too. */
  override events(own?: DomEvents): DomEvents {
    return super.events({ ...onStart(() => this.#form?.unsaved?.begin()), ...own });
  }

  override initialize(options: SwitchContainerOptions): void {
    if (options.context?.get('duplicate')) copyForDuplicate(options.context);
    super.initialize(options);
  }

  /** Without the right to edit the record, the user only sees its form, with closed fields. */
  get #isReadOnly(): boolean {
    return !this.context.isCreate() && !this.context.get('model')?.hasEditAccess();
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.action = this.#isReadOnly ? 'disabled' : 'edit';
    if (this.#isReadOnly) this.activeIndex = 0;
  }

  override createSwitcher(): void {
    if (!this.#isReadOnly) super.createSwitcher();
  }

  override createView(definition: ViewDefinition): TarvoView {
    const child = super.createView(definition);
    if (!(child instanceof EditView)) return child;
    this.#form = child;
    // The form's own listener has run before.
    if (child.model) this.listenTo(child.model, 'sync', this.#followRights);
    return child;
  }

  /** The record can have rights of its own, and a colleague can take it over while the form is open. */
  #followRights(): void {
    if (this.#isReadOnly === (this.action === 'disabled')) return;
    this.render();
    if (this.#isReadOnly && this.currentView !== this.#form) this.switchView({ index: 0 });
  }

  getEditView(): EditView {
    if (!this.#form) throw new Error('The screen is not drawn yet.');
    return this.#form;
  }

  override getDataView(): string {
    return 'edit';
  }

  override isEditView(): boolean {
    return true;
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'form:invalid': () => this.#showErrors(),
      // Only the form shows that loading failed and offers to try again.
      'form:failed': () => this.switchView({ index: 0 }),
    };
  }

  /** The invalid value may be on a hidden tab. */
  async #showErrors(): Promise<void> {
    const isWrong = (child?: TarvoView) => Boolean(child?.el.querySelector('.field.error'));
    if (!this._views.some(isWrong)) await this.#openUnseenTab();
    const index = isWrong(this.currentView) ? -1 : this._views.findIndex(isWrong);
    if (index >= 0) this.switchView({ index });
    if (this.currentView) revealFirstError(this.currentView.el);
  }

  /** A tab that was never opened doesn't mark errors yet. If there are any, opens it and checks the values again. */
  async #openUnseenTab(): Promise<void> {
    const { parts } = this.getEditView();
    const index = this._views.findIndex((child) => child && !child._rendered);
    if (!parts || index < 0 || (await parts.isValid()) || this.disposed) return;
    this.switchView({ index });
    await parts.isValid();
  }

  /**
   * The data was loaded with the record, so the tab doesn't load it. The form stays in charge of the screen while it is
   * hidden.
   */
  override switchView(options: SwitchOptions): void {
    super.switchView({ ...options, skipLoad: true });
    const form = this.getEditView();
    if (form !== this.currentView) this.listenTo(form, 'component:action', this.propagateComponentAction);
  }

  /** While the record couldn't be loaded, the other tabs have nothing to show, and wouldn't say why. */
  override onSwitchView(options: SwitchOptions): void {
    if (!this.getEditView().hasFailed) super.onSwitchView(options);
  }

  override async loadData(options?: LoadOptions): Promise<unknown[]> {
    await this._loadView(this.getEditView(), options);
    return [];
  }

  /**
   * Only the form knows how to save, close or leave. It also has to know that the user has returned to another tab, because
   * its record may have gone meanwhile.
   */
  override _getViewsForAction(action: ViewAction): ViewSlot[] {
    if (action === 'handle_component_action') return [this.getEditView()];
    const views = super._getViewsForAction(action);
    return action === 'onAfterShow' ? union(views, [this.#form]) : views;
  }
}
