import { texts } from '../../modules/texts.ts';

/** Quotes and their line items, and what leads, line items and quotes are turned into. */
export const sales = {
  LBL_PRODUCTS_SUBPANEL_TITLE: 'Positionen',
  LBL_QUOTES_POPULATE_ADDRESS: texts('Take the address from the account', 'Adresse vom Kunden übernehmen'),
  LBL_QLI_DELETE: texts('Delete this line item?', 'Diese Position löschen?'),
  LBL_QLI_COMMENT_DELETE: texts('Delete this comment?', 'Diesen Kommentar löschen?'),
  LBL_QLI_GROUP_DELETE: texts(
    'Delete group {0}? All its items move to the group without a title.',
    'Gruppe {0} löschen? Alle Positionen kommen in die Gruppe ohne Titel.',
  ),
  LBL_ACTION_FIELD_CALC_ERROR: 'Der Server konnte Felder nicht berechnen.',
  LBL_MOBILE_NOT_CALCULATED: '(noch nicht berechnet)',
  LBL_MOBILE_NO_LINE_ITEMS: 'Noch keine Positionen.',
  LBL_QUOTES_GENERATE_OPPORTUNITY: texts(
    'Create an opportunity from this quote?',
    'Aus diesem Angebot eine Verkaufschance anlegen?',
  ),
  LBL_MOBILE_CHOOSE_FIRST: 'Bitte zuerst wählen: {{{module}}}',
  LBL_MOBILE_NO_DUPLICATES: 'Nichts Ähnliches gefunden. Suchen Sie, oder legen Sie einen neuen Datensatz an.',
  ERR_MOBILE_DUPLICATES_NOT_LOADED: 'Ähnliche Datensätze konnten nicht gesucht werden.',
};
