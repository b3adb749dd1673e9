import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { TarvoField } from '../base/tarvo-field';

/** A button below the entries. */
export interface ListAction {
  visible: boolean;
  /** The key of the button's label. */
  label: string;
  iconKey: string;
  /** The action changes nothing, so read-only lists show it too. */
  isForReaders?: boolean;
  handler: (event: JQuery.TriggeredEvent) => unknown;
}

/** The base class of fields with a list of entries. The user can tap and delete entries, and add more with buttons. */
export class SelectableListField extends TarvoField {
  /** The actions by name, in display order. */
  actions: Record<string, ListAction> = {};
  visibleActions: ListAction[] = [];

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .selectable-item': this._onItemClick,
      'longTap .selectable-item': this._onItemLongTap,
      'click .field--selectable__add': this.onActionClick,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.initActions();
  }

  /** Sets up the buttons. Subclasses label the first one and add others. */
  initActions(): void {
    const handler = () => this.addActionClick();
    this.actions = { addAction: { visible: true, label: '', iconKey: 'edit.email.addBtn', handler } };
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.updateVisibleActions();
  }

  updateVisibleActions(): void {
    this.visibleActions = Object.values(this.actions).filter(
      ({ visible, isForReaders }) => visible && (this.isInput || isForReaders),
    );
  }

  /** A type without its own template uses the list template instead of the one for plain text. */
  override _loadTemplate(): void {
    super._loadTemplate();
    const { type, tplName } = this;
    const shared = ['list', 'detail', 'edit', 'readonly'].map((view) => app.template.getField('base', view));
    if (!tplName || !shared.includes(this.template)) return;
    this.type = 'selectable';
    super._loadTemplate();
    this.type = type;
  }

  // Actions on an entry

  _onItemClick(event: JQuery.TriggeredEvent): void {
    const index = this._extractEventItem(event);
    if (index === null || this.view.type === 'list') return;
    const isDeletion = event.target instanceof Element && event.target.closest('.selectable-action-delete');
    if (isDeletion) this.onItemDeleteClick(index);
    else this.onItemClick(index);
  }

  _onItemLongTap(event: JQuery.TriggeredEvent): void {
    const index = this._extractEventItem(event);
    if (index !== null) this.onItemLongTap(index);
  }

  /** Returns the position of the entry, and stops the event so that the elements around the field ignore it. */
  _extractEventItem(event: JQuery.TriggeredEvent): number | null {
    event.preventDefault();
    event.stopPropagation();
    return readIndex(event);
  }

  onItemClick(_index: number): void {}

  onItemLongTap(_index: number): void {}

  async onItemDeleteClick(index: number): Promise<void> {
    const confirmed = await this.onBeforeItemDelete(index).catch(() => null);
    if (confirmed !== null) this.onItemDelete(confirmed);
  }

  /** Subclasses can reject the deletion here. */
  async onBeforeItemDelete(index: number): Promise<number> {
    return index;
  }

  onItemDelete(_index: number): void {}

  // Buttons

  onActionClick(event: JQuery.TriggeredEvent): void {
    const index = readIndex(event);
    if (index !== null) this.visibleActions[index]?.handler(event);
  }

  addActionClick(): unknown {
    return undefined;
  }
}

function readIndex({ currentTarget }: JQuery.TriggeredEvent): number | null {
  const index = Number.parseInt(currentTarget.getAttribute('data-index'), 10);
  return Number.isNaN(index) ? null : index;
}
