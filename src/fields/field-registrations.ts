/*
 * Connects field type names from the metadata with the classes that implement them. Importing the
 * classes only fills a table; nothing reaches the app until registerFields is called, which needs
 * the app's view and component registry to exist by then. It first sets the default class and then
 * hands the table to the registry entry by entry. A new field type needs its import and an entry
 * here, and its name has to be a valid FieldTypeName.
 */
import { app } from '../framework/app';
import type { FieldTypeName } from '../framework/metadata/field-types';
import type { Registration } from '../ui/component-registry';
import { ActionButtonField } from './actionbutton/action-button-field';
import { AddressField } from './address/address-field';
import { TarvoField } from './base/tarvo-field';
import { BoolField } from './bool/bool-field';
import { CollectionField } from './collection/collection-field';
import { CommentLogField } from './commentlog/commentlog-field';
import { CurrencyField } from './currency/currency-field';
import { DateField } from './date/date-field';
import { DateTimeComboField } from './datetimecombo/date-time-combo-field';
import { DiscountField } from './discount/discount-field';
import { DiscountSelectField } from './discount-select/discount-select-field';
import { EmailField } from './email/email-field';
import { EnumField } from './enum/enum-field';
import { EnumSortableField } from './enum-sortable/enum-sortable-field';
import { FavoriteField } from './favorite/favorite-field';
import { FieldsetField } from './fieldset/fieldset-field';
import { FileField } from './file/file-field';
import { FilterField } from './filter-field/filter-field';
import { FloatField } from './float/float-field';
import { FollowField } from './follow/follow-field';
import { HtmlEditableField } from './htmleditable/html-editable-field';
import { ImageField } from './image/image-field';
import { IntField } from './int/int-field';
import { InviteesField } from './invitees/invitees-field';
import { LabelField } from './label/label-field';
import { MultiAttachmentsField } from './multi-attachments/multi-attachments-field';
import { MultienumField } from './multienum/multienum-field';
import { DocumentNameField } from './name/document-name-field';
import { ParentField } from './parent/parent-field';
import { PhoneField } from './phone/phone-field';
import { RadioenumField } from './radioenum/radioenum-field';
import { RecurrenceField } from './recurrence/recurrence-field';
import { RelateField } from './relate/relate-field';
import { TagField } from './tag/tag-field';
import { TeamsetField } from './teamset/teamset-field';
import { TextareaField } from './textarea/textarea-field';
import { UrlField } from './url/url-field';

/**
 * Adds to an interface of the registry by declaration merging, which affects type checking only
 * and leaves nothing at run time. The fieldset and file fields declare their own types in the same
 * way, next to their classes. The base class is declared here, under the type name "text".
 */
declare module '../ui/component-registry' {
  interface FieldTypes {
    text: typeof TarvoField;
  }
}

/** The class of each field type. What else the app has to know of a type is in `field-types.ts`. */
const FIELDS: (Registration & { baseType: FieldTypeName })[] = [
  { baseType: 'text', cmp: TarvoField },
  { baseType: 'actionbutton', cmp: ActionButtonField },
  { baseType: 'address', cmp: AddressField },
  { baseType: 'bool', cmp: BoolField },
  { baseType: 'collection', cmp: CollectionField },
  { baseType: 'commentlog', cmp: CommentLogField },
  { baseType: 'currency', cmp: CurrencyField },
  { baseType: 'discount', cmp: DiscountField },
  { baseType: 'discount-amount', cmp: DiscountField },
  { baseType: 'date', cmp: DateField },
  { baseType: 'datetimecombo', cmp: DateTimeComboField },
  { baseType: 'email', cmp: EmailField },
  { baseType: 'enum', cmp: EnumField },
  { baseType: 'enum-sortable', cmp: EnumSortableField },
  { baseType: 'discount-select', cmp: DiscountSelectField },
  { baseType: 'favorite', cmp: FavoriteField },
  { baseType: 'fieldset', cmp: FieldsetField },
  { baseType: 'file', cmp: FileField },
  { baseType: 'filter-field', cmp: FilterField },
  { baseType: 'float', cmp: FloatField },
  { baseType: 'follow', cmp: FollowField },
  { baseType: 'htmleditable', cmp: HtmlEditableField },
  { baseType: 'image', cmp: ImageField },
  { baseType: 'int', cmp: IntField },
  { baseType: 'invitees', cmp: InviteesField },
  { baseType: 'label', cmp: LabelField },
  { baseType: 'multi-attachments', cmp: MultiAttachmentsField },
  { baseType: 'multienum', cmp: MultienumField },
  { baseType: 'parent', cmp: ParentField },
  { baseType: 'phone', cmp: PhoneField },
  { baseType: 'radioenum', cmp: RadioenumField },
  { baseType: 'relate', cmp: RelateField },
  { baseType: 'tag', cmp: TagField },
  { baseType: 'teamset', cmp: TeamsetField },
  { baseType: 'textarea', cmp: TextareaField },
  { baseType: 'url', cmp: UrlField },
  { baseType: 'name', cmp: DocumentNameField, module: 'Documents' },
  { baseType: 'recurrence', cmp: RecurrenceField },
];

/** Registers the field types and the default field for types without a class. */
export function registerFields(): void {
  // The base class has two roles: it is the entry for "text" in the table, and it is the default
  // that the app finds under this property. Replacing it in one place doesn't change the other.
  app.view.TarvoField = TarvoField;
  // An entry is passed on whole, so its optional module reaches the registry as well.
  // DocumentNameField is registered for "name" in Documents only, and the table has no class for
  // that type in other modules. One class may serve several types: "discount" and
  // "discount-amount" both lead to DiscountField. The type names themselves are not repeated in
  // the table, except that a module could add its own entry for one.
  for (const field of FIELDS) app.componentRegistry.registerComponent(field);
}
