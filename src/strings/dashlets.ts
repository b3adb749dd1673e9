/** Texts of dashboards. */
export const dashlets = {
  LBL_MOBILE_DASHLET_EMPTY: 'Nothing to show here yet.',
  ERR_MOBILE_DASHLET_NOT_LOADED: 'This could not be loaded.',
  /** Names the choice between today and later. */
  LBL_MOBILE_DASHLET_DAYS: 'Days',
  LBL_MOBILE_POST_HINT: 'Write something. @ names a colleague, # a record.',
  LBL_MOBILE_POST_ADD: 'Tell your colleagues something',
  LBL_MOBILE_NOT_FOR_THEM: 'can not see this',
  LBL_MOBILE_MORE_COMMENTS: '{{{count}}} more',
  LBL_COMMENT: 'Comment',
  LBL_MOBILE_MY_ITEMS: 'Mine',
  LBL_MOBILE_TEAM_ITEMS: 'My teams',
};
