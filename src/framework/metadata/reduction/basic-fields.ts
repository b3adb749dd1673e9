import { uniq } from 'lodash-es';
import { lookUp } from '../look-up';
import type { FieldDefinitions, ModuleMetadata, ServerInfo } from '../metadata-types';
import type { Reduction } from './reduction';

/** Additional fields that list items of these modules show. */
const MODULE_FIELDS: Record<string, string[]> = {
  Opportunities: ['closed_revenue_line_items'],
  Documents: ['doc_url', 'doc_type', 'filename'],
  Reports: ['tag'],
  Leads: [
    'account_id',
    'account_name',
    'contact_id',
    'contact_name',
    'opportunity_id',
    'converted_opp_name',
    'status',
    'converted',
  ],
  ProductCategories: ['parent_name', 'parent_id'],
  ProductTemplates: [
    'currency_id',
    'category_id',
    'category_name',
    'cost_price',
    'cost_usdollar',
    'discount_price',
    'discount_usdollar',
    'list_price',
    'list_usdollar',
    'mft_part_num',
    'tax_class',
    'weight',
  ],
  Calls: ['status', 'date_end'],
  Meetings: ['status'],
  Teams: ['name_2'],
  Tags: ['name_lower'],
  Contracts: ['total_contract_value', 'base_rate'],
  DocumentMerges: ['message'],
};

/** Modules without basic fields, because their lists don't show records by field. */
const MODULES_WITHOUT = ['Forecasts', 'Activities'];

/** Sets for each module which fields lists request from the server. */
export function addBasicFields(reduction: Reduction): void {
  for (const [name, module] of Object.entries(reduction.metadata.modules ?? {})) {
    if (!MODULES_WITHOUT.includes(name)) module.basicFields = uniq(getBasicFields(name, module, reduction));
  }
}

function getBasicFields(name: string, module: ModuleMetadata, reduction: Reduction): string[] {
  const { fields = {} } = module;
  const shown = ['my_favorite', 'following', 'name', ...(lookUp(MODULE_FIELDS, name) ?? [])];
  const hasCurrency = shown.some((field) => fields[field]?.type === 'currency');
  return [
    ...shown,
    ...(hasCurrency ? ['currency_id'] : []),
    ...(name === 'Quotes' ? getFooterFields(module) : []),
    ...(name === 'Notes' ? getNoteFields(fields, reduction) : []),
    ...(reduction.isOfflineAllowed && fields.parent_type ? ['parent_type'] : []),
    ...(lookUp(reduction.config.files.knownMultiAttachments, name) ?? []),
    ...(fields.email ? ['email1'] : []),
    ...(hasFullTextSearch(module, reduction.server) ? [] : getSearchedFields(fields)),
    ...(module.isEscalatable ? ['is_escalated'] : []),
    ...getDropdownFields(module),
    ...getFormulaFields(fields),
  ];
}

function getFooterFields({ config }: ModuleMetadata): string[] {
  return Array.isArray(config?.footer_rows) ? config.footer_rows.map(({ name }) => String(name)) : [];
}

function getNoteFields(fields: FieldDefinitions, { isOfflineAllowed }: Reduction): string[] {
  if (!fields.note_parent_id) return [];
  return ['note_parent_id', 'filename', ...(isOfflineAllowed ? ['attachment_flag'] : [])];
}

/** Without full-text search, a list is searched by its own fields. */
function hasFullTextSearch(module: ModuleMetadata, server: ServerInfo): boolean {
  return Boolean(module.ftsEnabled && (server.ftsEnabled || server.fts?.enabled));
}

function getSearchedFields(fields: FieldDefinitions): string[] {
  return Object.keys(fields).filter((name) => fields[name]?.unified_search && fields[name]?.type !== 'link');
}

/** The fields whose values determine which fields a view shows. */
function getDropdownFields({ dropdownViews = {} }: ModuleMetadata): string[] {
  return Object.entries(dropdownViews).flatMap(([view, byField]) =>
    view === '_hash' ? [] : Object.keys(byField),
  );
}

/** Calculated fields and the fields in their formulas: "$amount" in a formula is the field amount. */
function getFormulaFields(fields: FieldDefinitions): string[] {
  return Object.keys(fields).flatMap((name) => {
    const formula = fields[name]?.formula;
    if (!formula) return [];
    const referenced = Array.from(String(formula).matchAll(/\$(\w+)/g), ([, field = '']) => field);
    return [name, ...referenced.filter((field) => fields[field]?.type !== 'link')];
  });
}
