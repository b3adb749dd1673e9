import { compact, difference, uniq } from 'lodash-es';
import { app } from '../framework/app';
import { getPanelFieldNames, toViewField } from '../framework/components/panel-fields';
import type {
  DropdownViews,
  FieldDefinition,
  ViewField,
  ViewMetadata,
} from '../framework/metadata/metadata-types';
import { flattenViewFields, listConditionalFields, mapByName } from '../framework/metadata/view-field-maps';
import type { TarvoBean } from '../framework/records/tarvo-bean';
import type { TarvoView } from './tarvo-view';

/** Views that depend on the values of a record's dropdowns: field to value to view. */
export type ViewsByValue = DropdownViews[string];

/** The fields of a view's first panel. */
export function getFirstPanelFields(meta: ViewMetadata | undefined): ViewField[] {
  return meta?.panels?.[0]?.fields.map(toViewField) ?? [];
}

/**
 * The fields for the record's current dropdown values. Null when no value matches. If several dropdowns match, the
 * last one wins.
 */
export function getConditionalFields(views: ViewsByValue | null, record?: TarvoBean): ViewField[] | null {
  const [deciding] = Object.keys(views ?? {})
    .filter((name) => record && name in record.attributes)
    .slice(-1);
  const view = deciding ? views?.[deciding]?.[String(record?.get(deciding))] : undefined;
  // Ignore a view without panels.
  return view?.meta?.panels?.length ? getFirstPanelFields(view.meta) : null;
}

/** Names of all fields whose values the view needs, including those that it doesn't currently show. */
export function getFullFieldList(view: TarvoView): string[] {
  const { meta, module = '', populateListFields = [] } = view;
  const shown = getFirstPanelFields(meta);
  const definitions = app.metadata.getModule(module, 'fields') ?? {};
  const names = compact([
    ...shown.map(({ name }) => name),
    ...(app.metadata.getModule(module, 'basicFields') ?? []),
    ...getLinkFields(view).map(({ name }) => name),
    ...shown.flatMap(({ name = '' }) => definitions[name]?.related_fields ?? []),
    ...populateListFields,
    ...Object.keys(view.getDropdownFields() ?? {}),
    app.tarvo.utils.fileUtils.getMultiAttachFieldsByModule(module)?.name,
  ]);
  const ofView = { ...flattenViewFields(shown), ...mapByName(shown) };
  return uniq(names).filter((name) => name in definitions || name in ofView);
}

/** Fields that belong to the link between the view's records and their parent, such as a contact's role. */
export function getLinkFields({ context, module = '' }: TarvoView): FieldDefinition[] {
  const { parentModule, link } = context.attributes;
  const names = (parentModule && link && app.data.getRelationshipFields(parentModule, link)) || [];
  return names.flatMap((name) => app.metadata.getField({ module, name }) ?? []);
}

/** Names of the fields to load in addition to the shown ones. */
export function getContextFields(view: TarvoView): string[] {
  const hidden = difference(
    getFullFieldList(view),
    view.displayFields.map(({ name }) => name ?? ''),
  );
  // Fields can also read other fields, which the server's view may not include.
  const related = view.displayFields.flatMap(({ related_fields = [] }) => related_fields);
  const hasIndustry = Boolean(app.metadata.getModule(view.module ?? '', 'fields')?.industry);
  // Whichever fields are on show: another value of a dropdown can replace them at any time.
  const fields = listConditionalFields(view.getDropdownFields());
  const conditional = getPanelFieldNames([{ fields }], view.module);
  return uniq([...hidden, ...related, ...conditional, 'name', ...(hasIndustry ? ['industry'] : [])]);
}

/** Types whose values can't be shown as text. */
const NEED_A_CLASS = ['actionbutton', 'collection', 'fieldset', 'file', 'image', 'recurrence'];

/** The fields that the app can show. A group without a class of its own is replaced with its fields. */
export function getShowableFields(fields: ViewField[], module = ''): ViewField[] {
  return fields.flatMap((field) => {
    if (canShowField(field, module)) return [field];
    return field.type === 'fieldset' ? getShowableFields(field.fields?.map(toViewField) ?? [], module) : [];
  });
}

/** Whether the app can show a field: as text, or with a class for types that text can't represent. */
function canShowField({ type = '', isCollection }: ViewField, module: string): boolean {
  const isText = !isCollection && !NEED_A_CLASS.includes(type);
  return isText || app.componentRegistry.getFieldClass({ baseType: type, module }) !== undefined;
}
