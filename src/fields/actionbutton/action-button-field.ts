import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isOn } from '../../framework/utils/is-on';
import { LatestLoad } from '../../framework/utils/latest-load';
import { membersOf } from '../../framework/utils/members';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import type { ActionButton } from './action-button';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    actionbutton: typeof ActionButtonField;
  }
}

/** The action buttons of a record. Which ones are shown can depend on the record's values. */
export class ActionButtonField extends TarvoField {
  static override listText?: ListText = () => '';

  buttons: ActionButton[] = [];
  readonly #loads = new LatestLoad();
  /** The first buttons are still loading. Keeps their space free so that the page doesn't jump when they arrive. */
  #areComing = false;
  #isRunning = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .action-button': this.onButtonClick,
      'click .action-button__dropdown': this.onMoreClick,
      ...own,
    });
  }

  get settings(): Record<string, unknown> {
    return membersOf(membersOf(this.def.options).settings);
  }

  /** Shows one button, and the others in a dropdown. */
  get isDropdown(): boolean {
    return this.settings.type === 'dropdown' && this.buttons.length > 1;
  }

  get isGroup(): boolean {
    return this.settings.type === 'buttonGroup';
  }

  get isLabelShown(): boolean {
    return isOn(this.settings.showFieldLabel);
  }

  get shownButtons(): ActionButton[] {
    return this.isDropdown ? this.buttons.slice(0, 1) : this.buttons;
  }

  override bindDataChange(): void {
    const isOffered = this.model.id && !(this.isEdit && isOn(this.settings.hideOnEdit));
    if (!isOffered) return;
    this.#areComing = true;
    this.listenTo(this.model, 'sync', this.#load);
    if (this.model.dataFetched) this.#load();
  }

  async #load(): Promise<void> {
    const { buttons } = membersOf(this.def.options);
    const available = await this.#loads
      .run(async () => {
        const { actionButtons } = await app.areas.load('actionButtons');
        return actionButtons.getAvailableButtons(buttons, this.model.module, this.model.id);
      })
      // The buttons load with the next response for the record.
      .catch(() => []);
    if (!available || this.disposed) return;
    this.#areComing = false;
    this.buttons = available;
    this.render();
  }

  /** A form uses the same template. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.getFieldElement().toggleClass('hide', !this.#areComing && !this.buttons.length);
  }

  onButtonClick({ currentTarget }: JQuery.TriggeredEvent): void {
    this.#run(this.buttons.find(({ buttonId }) => buttonId === currentTarget.dataset.buttonId));
  }

  onMoreClick(): void {
    app.dialogs.showActionSheet(
      this.buttons.map(({ label }) => label),
      { title: this.label, onSelectCb: (index) => this.#run(this.buttons[index]) },
    );
  }

  /** Ignores a second tap while the action runs. */
  async #run(button?: ActionButton): Promise<void> {
    if (!button || this.#isRunning) return;
    this.#isRunning = true;
    try {
      const area = await app.areas.loadForUser('actionButtons');
      await area?.actionButtons.handleButtonActions(button, this.model, this.view);
    } finally {
      this.#isRunning = false;
    }
  }
}
