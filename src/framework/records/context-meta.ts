import { isNumber, keyBy, once, some, uniqBy } from 'lodash-es';
import { app } from '../app';
import { isFileType } from '../metadata/field-types';
import type { FieldDefinition, FieldDefinitions, Subpanel } from '../metadata/metadata-types';
import { getMultiAttachmentFields, type MultiAttachmentField } from './documents/multi-attachments';
import { groupAddressFields, sortByRole, toDefinition } from './field-roles';
import type { FieldGroups } from './record-addresses';
import { getSubpanels, hasCreatableSubpanels, hasLinkableSubpanels } from './relations/subpanels';
import type { FieldAction } from './tarvo-bean';

declare module '../app' {
  interface Services {
    contextMetaManager: ContextMetaManager;
  }
}

/** The fields of a module, grouped by what a screen can do with them, and the resulting actions. */
export interface ContextMeta {
  nameField?: FieldDefinition;
  fullNameField?: FieldDefinition;
  headerField?: FieldDefinition;
  phoneFields: FieldDefinition[];
  urlFields: FieldDefinition[];
  emailFields: FieldDefinition[];
  addressFields: FieldDefinition[];
  addressFieldsGroups: FieldGroups;
  /** File and image fields, by name. */
  docFields: FieldDefinitions;
  multiAttachmentFields: MultiAttachmentField[];
  otherFields: FieldDefinition[];
  /** Fields that lists show below the title. */
  additionalListFields: FieldDefinition[];
  listItemTitleField?: FieldDefinition;
  avatarField?: FieldDefinition;
  subpanels: Subpanel[];
  hasLinkableSubpanels: boolean;
  hasCreatableSubpanels: boolean;
  actions: Partial<Record<FieldAction, true>>;
}

/** Where the fields come from: a view of the module, or all of its definitions. */
export type ContextMetaKind = 'list' | 'detail' | 'all';

/** Maximum number of fields without a role in a list. */
const OTHER_LIST_FIELDS = 2;

/**
 * Groups the fields of a module when they are first needed after a sync, and caches the result, so that screens don't
 * do it for every record. Most modules are never opened.
 */
export class ContextMetaManager {
  readonly contextMeta: Record<ContextMetaKind, Record<string, ContextMeta | undefined>> = {
    list: {},
    detail: {},
    all: {},
  };

  initializeContextMeta(): void {
    for (const module of Object.keys(app.metadata.getModules())) {
      for (const kind of ['list', 'detail', 'all'] as const) {
        const calculate = once(() => this.calculateContextMeta(module, kind));
        Object.defineProperty(this.contextMeta[kind], module, {
          get: calculate,
          enumerable: true,
          configurable: true,
        });
      }
    }
  }

  /** The result for one module, or for all modules. */
  getContextMeta(kind: ContextMetaKind, module: string): ContextMeta | undefined;
  getContextMeta(kind: ContextMetaKind): Record<string, ContextMeta | undefined>;
  getContextMeta(kind: ContextMetaKind, module?: string): unknown {
    return module ? this.contextMeta[kind][module] : this.contextMeta[kind];
  }

  /** Computes the result for a module without the cache. Undefined if the module has no such view. */
  calculateContextMeta(module: string, kind: ContextMetaKind): ContextMeta | undefined {
    if (kind === 'all') {
      return createContextMeta(module, Object.values(app.metadata.getModule(module, 'fields') ?? {}));
    }
    const panels = app.metadata.getView(module, kind)?.panels;
    if (!panels?.length) return undefined;
    const fields = panels.flatMap((panel) => panel.fields).map((field) => toDefinition(module, field));
    const meta = createContextMeta(module, fields, kind === 'list' ? OTHER_LIST_FIELDS : undefined);
    const [listItemTitleField, ...others] = fields;
    return {
      ...meta,
      listItemTitleField,
      additionalListFields: others.slice(0, getAdditionalFieldsAmount(module)),
    };
  }
}

function createContextMeta(module: string, fields: FieldDefinition[], otherFields?: number): ContextMeta {
  const { name, fullName, phone, url, email, document, address, other } = sortByRole(module, fields);
  const subpanels = getSubpanels(module);
  const meta: ContextMeta = {
    nameField: name.at(-1),
    fullNameField: fullName.at(-1),
    headerField: fullName.at(-1) ?? name.at(-1),
    phoneFields: phone,
    urlFields: url,
    emailFields: email,
    addressFields: address,
    addressFieldsGroups: groupAddressFields(module, address),
    docFields: keyBy(uniqBy([...document, ...getFileFields(module)], 'name'), 'name'),
    multiAttachmentFields: getMultiAttachmentFields(module).filter((field) =>
      some(fields, { name: field.name }),
    ),
    otherFields: other.slice(0, otherFields),
    additionalListFields: [],
    avatarField: getAvatarField(module),
    subpanels,
    hasLinkableSubpanels: hasLinkableSubpanels(subpanels),
    hasCreatableSubpanels: hasCreatableSubpanels(subpanels),
    actions: {},
  };
  return { ...meta, actions: app.data.createBean(module).getAvailableActions(meta) };
}

/** All file fields of the module, including those that the view doesn't show. */
function getFileFields(module: string): FieldDefinition[] {
  const fields = Object.values(app.metadata.getModule(module, 'fields') ?? {});
  const attachments = getMultiAttachmentFields(module).map((field) => field.def);
  return [...fields.filter(({ type }) => isFileType(type)), ...attachments];
}

/** How many fields the module's lists show below the title. */
export function getAdditionalFieldsAmount(module: string): number {
  const amount = app.config.ui.numberOfAdditionalListFields;
  return isNumber(amount) ? amount : (amount.modules?.[module] ?? amount.defaultValue);
}

function getAvatarField(module: string): FieldDefinition | undefined {
  const field = app.metadata.getField({ module, name: 'picture' });
  return field?.type === 'image' && app.config.modules.modulesWithAvatars.includes(module)
    ? field
    : undefined;
}
