import { mapValues } from 'lodash-es';
import type { FieldDefinition, FieldDefinitions } from '../metadata-types';

/** A field in these definitions. Its name is its key. Fields without a label aren't shown on any screen. */
type NamelessField = Omit<FieldDefinition, 'name'>;

export function defineFields(fields: Record<string, NamelessField>): FieldDefinitions {
  return mapValues(fields, (field, name) => ({ ...field, name }));
}

/** Shows the name of another record. `idName` is the field that holds its id. */
export function relateField(module: string, idName: string, vname?: string): NamelessField {
  return { type: 'relate', vname, module, id_name: idName, rname: 'name' };
}

/** The fields that all records have on every server: name, dates, people, teams and tags. */
export function getRecordFields(module: string): FieldDefinitions {
  const link = (related: string, role: string): NamelessField => {
    return {
      type: 'link',
      module: related,
      relationship: `${module.toLowerCase()}_${role}`,
      source: 'non-db',
    };
  };
  return defineFields({
    id: { type: 'id', required: true },
    name: { type: 'name', vname: 'LBL_NAME', len: 255, required: true, unified_search: true },
    date_entered: { type: 'datetime', vname: 'LBL_DATE_ENTERED', readonly: true },
    date_modified: { type: 'datetime', vname: 'LBL_DATE_MODIFIED', readonly: true },
    modified_user_id: { type: 'assigned_user_name', readonly: true },
    modified_by_name: { ...relateField('Users', 'modified_user_id', 'LBL_MODIFIED'), readonly: true },
    created_by: { type: 'assigned_user_name', readonly: true },
    created_by_name: { ...relateField('Users', 'created_by', 'LBL_CREATED'), readonly: true },
    description: { type: 'text', vname: 'LBL_DESCRIPTION' },
    deleted: { type: 'bool' },
    created_by_link: link('Users', 'created_by'),
    modified_user_link: link('Users', 'modified_user'),
    activities: link('Activities', 'activities'),
    following: { type: 'bool', source: 'non-db' },
    following_link: link('Users', 'following'),
    my_favorite: { type: 'bool', source: 'non-db' },
    favorite_link: link('Users', 'favorite'),
    tag: { type: 'tag', vname: 'LBL_TAGS', module: 'Tags', link: 'tag_link', source: 'non-db' },
    tag_link: link('Tags', 'tags'),
    commentlog: { type: 'collection', vname: 'LBL_COMMENTLOG', links: [{ name: 'commentlog_link' }] },
    commentlog_link: link('CommentLog', 'commentlog'),
    locked_fields: { type: 'locked_fields', link: 'locked_fields_link' },
    locked_fields_link: link('zulo_Project', 'locked_fields'),
    sync_key: { type: 'varchar', len: 100 },
    team_id: { type: 'team_list' },
    team_set_id: { type: 'id' },
    acl_team_set_id: { type: 'id' },
    team_count: { ...relateField('Teams', 'team_id'), rname: 'team_count', required: true },
    team_name: { ...relateField('Teams', 'team_id', 'LBL_TEAMS'), custom_type: 'teamset', required: true },
    acl_team_names: relateField('Teams', 'acl_team_set_id'),
    team_link: link('Teams', 'team'),
    team_count_link: link('Teams', 'team_count'),
    teams: link('Teams', 'teams'),
    assigned_user_id: { type: 'id' },
    assigned_user_name: relateField('Users', 'assigned_user_id', 'LBL_ASSIGNED_TO'),
    assigned_user_link: link('Users', 'assigned_user'),
  });
}
