import { texts } from '../../modules/texts.ts';

/** How long ago something was, or how soon it will be. */
export const time = {
  LBL_TIME_AGO_NOW: texts('just now', 'gerade eben'),
  LBL_TIME_AGO_SECONDS: texts('{0} seconds ago', 'vor {0} Sekunden'),
  LBL_TIME_AGO_MINUTE: texts('1 minute ago', 'vor 1 Minute'),
  LBL_TIME_AGO_MINUTES: texts('{0} minutes ago', 'vor {0} Minuten'),
  LBL_TIME_AGO_HOUR: texts('1 hour ago', 'vor 1 Stunde'),
  LBL_TIME_AGO_HOURS: texts('{0} hours ago', 'vor {0} Stunden'),
  LBL_TIME_AGO_DAY: texts('yesterday', 'gestern'),
  LBL_TIME_AGO_DAYS: texts('{0} days ago', 'vor {0} Tagen'),
  LBL_TIME_AGO_YEAR: texts('over a year ago', 'vor über einem Jahr'),
  LBL_TIME_UNTIL_SECONDS: texts('in {0} seconds', 'in {0} Sekunden'),
  LBL_TIME_UNTIL_MINUTE: texts('in 1 minute', 'in 1 Minute'),
  LBL_TIME_UNTIL_MINUTES: texts('in {0} minutes', 'in {0} Minuten'),
  LBL_TIME_UNTIL_HOUR: texts('in 1 hour', 'in 1 Stunde'),
  LBL_TIME_UNTIL_HOURS: texts('in {0} hours', 'in {0} Stunden'),
  LBL_TIME_UNTIL_DAY: texts('tomorrow', 'morgen'),
  LBL_TIME_UNTIL_DAYS: texts('in {0} days', 'in {0} Tagen'),
  LBL_TIME_UNTIL_YEAR: texts('in over a year', 'in über einem Jahr'),
};
