import type { UpNavigationMap } from './step-registry';

/** Where Up leads when the history has no parent: from each step to the step that contains it here. */
export const upNavigationMap: UpNavigationMap = {
  offline: { 'offline-list': { 'offline-detail': {} } },
  list: {
    'list-create': {},
    'zulo-detail': { 'zulo-action': {} },
    'home-dashboard': {
      'home-dashboard-dashlet': { 'home-dashboard-detail': { 'home-dashboard-action': {} } },
      'double-dashboard': {
        mappedOptions: { parentDashboardId: 'dashboardId', parentDashletId: 'dashletId' },
      },
    },
    'record-detail': {
      'record-action': {},
      'record-createRelatedCall': {},
      'record-dashboard-dashlet': {
        mappedOptions: { parentModule: 'module', parentModelId: 'modelId' },
        'record-dashboard-detail': { 'record-dashboard-action': {} },
      },
      'relationships-associate': {
        mappedOptions: { parentModule: 'module', parentModelId: 'modelId' },
      },
      'relationships-list': {
        mappedOptions: { parentModule: 'module', parentModelId: 'modelId' },
        'relationships-create': {},
        'relationships-detail': {
          'relationships-action': {},
          'linked-list-dashboard': {
            mappedOptions: {
              linkParentModule: 'parentModule',
              linkParentModelId: 'parentModelId',
              moduleLink: 'link',
              parentModelId: 'modelId',
            },
          },
        },
      },
    },
  },
  'search-list': {
    'search-create': {},
    'search-record-detail': { 'search-record-action': {} },
  },
};
