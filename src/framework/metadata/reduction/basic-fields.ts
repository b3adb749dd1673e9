import { groupBy, mapValues, uniq } from 'lodash-es';
import { listFileDetails } from '../../records/documents/file-version';
import { readPopulateList } from '../../records/populate-list';
import { listOf, membersOf } from '../../utils/members';
import { lookUp } from '../look-up';
import type { FieldDefinitions, ModuleMetadata, ServerInfo } from '../metadata-types';
import type { Reduction } from './reduction';

/** Additional fields that list items of these modules show, or the record's buttons need as soon as it opens. */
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
  Meetings: ['status', 'join_url'],
  RevenueLineItems: ['quote_id'],
  Teams: ['name_2'],
  Tags: ['name_lower'],
  Contracts: ['total_contract_value', 'base_rate'],
  DocumentMerges: ['message'],
};

/** Modules without basic fields, because their lists don't show records by field. */
const MODULES_WITHOUT = ['Forecasts', 'Activities'];

/** Sets for each module which fields lists request from the server. */
export function addBasicFields(reduction: Reduction): void {
  const modules = reduction.metadata.modules ?? {};
  const taken = reduction.isOfflineAllowed ? findTakenFields(modules) : {};
  for (const [name, module] of Object.entries(modules)) {
    if (MODULES_WITHOUT.includes(name)) continue;
    const ofDevice = reduction.isOfflineAllowed
      ? [...getCompanions(module), ...getRuleFields(module), ...(lookUp(taken, name) ?? [])]
      : [];
    module.basicFields = uniq([...getBasicFields(name, module, reduction), ...ofDevice]);
  }
}

/** By module, the fields that new records take from one that they belong to, or that the user selects for them. */
function findTakenFields(modules: Record<string, ModuleMetadata>): Record<string, string[]> {
  const taken = Object.entries(modules).flatMap(([owner, { fields = {} }]) =>
    Object.values(fields).flatMap(({ type, module = '', populate_list }) =>
      readPopulateList(populate_list).map(([source]) => ({ from: type === 'link' ? owner : module, source })),
    ),
  );
  return mapValues(groupBy(taken, 'from'), (parts) => parts.map(({ source }) => source));
}

/**
 * What other values need to be of use. People often open records without a connection that the device has only seen in a
 * list: they can't enter an amount without its currency, or copy half an address.
 */
function getCompanions({ fields = {} }: ModuleMetadata): string[] {
  const all = Object.values(fields);
  const hasAmounts = fields.currency_id && all.some(({ type }) => type === 'currency');
  const lines = all.filter(({ group = '' }) => /(?<!email_)address/.test(group));
  return [...(hasAmounts ? ['currency_id'] : []), ...lines.map(({ name }) => name)];
}

/** The fields that the server's rules read or set: a rule leaves a value alone that the device doesn't know. */
function getRuleFields({ fields = {}, dependencies }: ModuleMetadata): string[] {
  const rules = listOf(dependencies);
  const actions = rules.flatMap((rule) => [...listOf(rule.actions), ...listOf(rule.notActions)]);
  const set = actions.filter(({ action }) => action === 'SetOptions' || action === 'SetValue');
  const names = [
    ...listRead(JSON.stringify(rules)),
    ...set.map(({ params }) => String(membersOf(params).target)),
  ];
  return names.filter((name) => fields[name] && fields[name].type !== 'link');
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
    ...listFileDetails(fields),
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

/** Calculated fields and the fields in their formulas. */
function getFormulaFields(fields: FieldDefinitions): string[] {
  return Object.keys(fields).flatMap((name) => {
    const formula = fields[name]?.formula;
    if (!formula) return [];
    return [name, ...listRead(String(formula)).filter((field) => fields[field]?.type !== 'link')];
  });
}

/** The fields and links in formulas: "$amount" is the field amount. */
function listRead(formulas: string): string[] {
  return Array.from(formulas.matchAll(/\$(\w+)/g), ([, name = '']) => name);
}
