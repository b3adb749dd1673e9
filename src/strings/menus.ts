/** Headers and menus: how to get around, and what to do. */
export const menus = {
  LBL_MOBILE_MAIN_MENU: 'Main menu',
  LBL_MOBILE_BACK: 'Back',
  LBL_MOBILE_SEARCH: 'Search',
  LBL_MOBILE_ALL_DASHLETS: 'All dashlets',
  LBL_MOBILE_ACTIONS: 'Actions',
  LBL_MOBILE_CHOOSE_VIEW: 'View',
  LBL_MOBILE_PREVIOUS: 'Previous',
  LBL_MOBILE_NEXT: 'Next',
  LBL_SAVE_BUTTON_LABEL: 'Save',

  LBL_MOBILE_TUTORIAL_HOME_MENU: 'Main menu',
  LBL_MOBILE_TUTORIAL_HOME_PLUS: 'Quick create new record',
  LBL_MOBILE_TUTORIAL_HOME_SWIPE: 'Swipe for more options',
  LBL_MOBILE_TUTORIAL_DETAIL_EDIT_ACTION: 'Edit record',

  LBL_MOBILE_CALENDAR: 'Calendar',
  LBL_MOBILE_MODULES: 'Modules',
  LBL_MOBILE_MOVE: 'Move {0}',
  LBL_MOBILE_APP: 'App',
  LBL_CALLER_ID: 'Caller ID',
  LBL_MOBILE_FULL_SITE: 'Full Site',
  LBL_MOBILE_LOG_OUT: 'Log Out',
};
