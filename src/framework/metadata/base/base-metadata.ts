import { BASE_HASH } from '../metadata-cache';
import type { LabelFile, Metadata, ModuleFlags, Relationship } from '../metadata-types';
import { about, login, settings } from './app-screens';
import { calendar } from './calendar';
import { documentMerges } from './document-merges';
import { documentTemplates } from './document-templates';
import { docusignEnvelopes } from './docusign-envelopes';
import { emailTemplates, userSignatures } from './email-parts';
import { activities, comments, processInbox, tags } from './small-modules';

/** The app's own definitions of these relationships. They override the server's. */
const relationships: Record<string, Relationship> = {
  comments: {
    name: 'comments',
    relationship_type: 'one-to-many',
    lhs_module: 'Activities',
    lhs_table: 'activities',
    lhs_key: 'id',
    rhs_module: 'Comments',
    rhs_table: 'comments',
    rhs_key: 'parent_id',
  },
  product_templates_product_types: {
    name: 'product_templates_product_types',
    relationship_type: 'one-to-many',
    lhs_module: 'ProductTypes',
    lhs_table: 'product_types',
    lhs_key: 'id',
    rhs_module: 'ProductTemplates',
    rhs_table: 'product_templates',
    rhs_key: 'type_id',
  },
  product_templates_product_categories: {
    name: 'product_templates_product_categories',
    relationship_type: 'one-to-many',
    lhs_module: 'ProductCategories',
    lhs_table: 'product_categories',
    lhs_key: 'id',
    rhs_module: 'ProductTemplates',
    rhs_table: 'product_templates',
    rhs_key: 'category_id',
  },
};

function describeVisibility(isTab: boolean): ModuleFlags {
  return { enabled: true, visible: true, display_tab: isTab, show_subpanels: false, quick_create: false };
}

/**
 * The metadata that the app has before it connects to a server: modules that servers don't send to phones, and the
 * app's own texts. A server's metadata is merged over it.
 */
export function createBaseMetadata({ app_strings, mod_strings }: LabelFile): Metadata {
  return {
    _hash: BASE_HASH,
    modules_info: {
      Tags: describeVisibility(true),
      zulo_Inbox: describeVisibility(false),
      Calendar: describeVisibility(false),
      UserSignatures: describeVisibility(false),
      EmailTemplates: describeVisibility(false),
      DocumentMerges: describeVisibility(false),
      DocumentTemplates: describeVisibility(true),
      DocuSignEnvelopes: describeVisibility(false),
    },
    modules: {
      About: about,
      Settings: settings,
      Login: login,
      Activities: activities,
      Comments: comments,
      Tags: tags,
      zulo_Inbox: processInbox,
      Calendar: calendar,
      UserSignatures: userSignatures,
      EmailTemplates: emailTemplates,
      DocumentMerges: documentMerges,
      DocumentTemplates: documentTemplates,
      DocuSignEnvelopes: docusignEnvelopes,
    },
    views: { 'activitystream-dashlet': { meta: {} } },
    relationships,
    app_strings,
    mod_strings,
  };
}
