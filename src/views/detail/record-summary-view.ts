import { isEqual } from 'lodash-es';
import { getRecordName } from '../../app/utils/record-names';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';
import { getRecordBadge, type RecordBadge } from '../list/item-data/record-badge';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-summary': typeof RecordSummaryView;
  }
}

/** What stands in the place of the fields, by its class. */
type Notice = 'record-summary__loading' | 'record-summary__error';
const NOTICES: Notice[] = ['record-summary__loading', 'record-summary__error'];

/** The fields of a record, to be read. */
export class RecordSummaryView extends TarvoView {
  override _stringType = 'record-summary';
  override className = 'view__record-summary scroll';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .record-summary__retry': () => this.loadData({ forceFetch: true }),
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    const module = options.module ?? options.context?.get('module');
    options.meta ??= { ...app.metadata.getView(module, 'detail'), action: 'detail' };
    super.initialize(options);
    this.trackFormChange();
  }

  override getDataView(): string {
    return 'detail';
  }

  // What the template shows of the record as a whole

  get recordName(): string {
    return (this.model && getRecordName(this.model)) || this.moduleSingular;
  }

  get badge(): RecordBadge | undefined {
    return this.model && getRecordBadge(this.model, this.recordName);
  }

  // Fields

  /** The fields that the record's values ask for, less its name and picture, which stand above them, and its files. */
  override getDisplayFields(): ViewField[] {
    const module = this.module ?? '';
    const { headerField, avatarField, docFields } =
      app.contextMetaManager.getContextMeta('detail', module) ?? {};
    const elsewhere = [headerField?.name, avatarField?.name, ...Object.keys(docFields ?? {})];
    return [...super.getDisplayFields(), ...this.#getLinkFields()].filter(
      (field) => !elsewhere.includes(field.name) && canBeRead(field, module),
    );
  }

  /** Values of the link between the record and the one through which it was opened, such as a contact's role. */
  #getLinkFields(): ViewField[] {
    const { parentModule, link } = this.context.attributes;
    const names = (parentModule && link && app.data.getRelationshipFields(parentModule, link)) || [];
    return names.flatMap((name) => app.metadata.getField({ module: this.module ?? '', name }) ?? []);
  }

  /** Some values of the record decide which fields are shown. */
  trackFormChange(): void {
    const deciding = Object.keys(this.getDropdownFields() ?? {}).map((name) => `change:${name}`);
    if (this.model && deciding.length) this.listenTo(this.model, deciding.join(' '), this.setActiveForm);
  }

  setActiveForm(): void {
    const fields = this.getDisplayFields();
    if (isEqual(fields, this.displayFields)) return;
    this.displayFields = fields;
    if (this._rendered) this.render();
  }

  // Data

  override bindDataChange(): void {
    if (this.model) this.listenTo(this.model, 'sync', this.#showName);
  }

  #showName(): void {
    this.$('.record-summary__name').text(this.recordName);
    this.$('.record-summary__badge').text(this.badge?.initials ?? '');
  }

  /** Always ends well: the view itself shows what went wrong. */
  override async loadData(options?: LoadOptions): Promise<void> {
    const isEmpty = !this.model?.dataFetched;
    if (isEmpty) this.#showNotice('record-summary__loading');
    try {
      await super.loadData(options);
      this.#showNotice();
    } catch {
      this.#showNotice(isEmpty ? 'record-summary__error' : undefined);
    }
  }

  #showNotice(shown?: Notice): void {
    for (const notice of NOTICES) this.$(`.${notice}`).toggleClass('hide', notice !== shown);
    this.$('.record-summary__fields').toggleClass('hide', shown !== undefined);
  }
}

/** Lists of records need a field of their own to be shown; everything else can be read as text. */
function canBeRead({ type = '', isCollection }: ViewField, module: string): boolean {
  const hasClass = app.componentRegistry.getFieldClass({ baseType: type, module }) !== undefined;
  return hasClass || !(isCollection || ['fieldset', 'actionbutton', 'collection'].includes(type));
}
