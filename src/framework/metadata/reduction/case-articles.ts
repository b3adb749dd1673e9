/*
 * Adds a subpanel and its relationship to the metadata in place. Nothing changes unless Cases has
 * a subpanel layout and its kbcontents field names a relationship.
 */
import type { Relationship, Subpanel } from '../metadata-types';
import type { Reduction } from './reduction';

const RELATIONSHIP: Relationship = {
  name: 'relcases_kbcontents',
  relationship_type: 'one-to-many',
  lhs_module: 'Cases',
  lhs_table: 'cases',
  lhs_key: 'id',
  rhs_module: 'KBContents',
  rhs_table: 'kbcontents',
  rhs_key: 'kbscase_id',
};

const SUBPANEL: Subpanel = {
  context: { link: 'kbcontents' },
  label: 'LBL_KBCONTENTS_SUBPANEL_TITLE',
  layout: 'subpanel',
  override_paneltop_view: 'panel-top-for-cases',
};

/** Adds the knowledge base articles of a case. Servers link them, but have no subpanel for them. */
export function addCaseArticles({ metadata }: Reduction): void {
  const { Cases: cases } = metadata.modules ?? {};
  const subpanels = cases?.layouts?.subpanels?.meta?.components;
  const name = cases?.fields?.kbcontents?.relationship;
  if (!subpanels || !name) return;
  const isListed = subpanels.some(({ label }) => label === SUBPANEL.label);
  // The context is copied too, so later changes to this subpanel can't reach the shared constant.
  if (!isListed) subpanels.push({ ...SUBPANEL, context: { ...SUBPANEL.context } });
  // The server's relationships are spread last, so one that it already sends under this name
  // replaces the default.
  metadata.relationships = { [name]: { ...RELATIONSHIP, name }, ...metadata.relationships };
}
