import type { Language, SampleList, Texts } from '../module-definition.ts';
import { activityModules, subjects } from '../modules/activities.ts';
import { type ModuleName, moduleNames } from '../modules/module-names.ts';

type Choices = Record<string, string | [english: string, german: string]>;

/** A list of values to choose from. If both languages use the same text, it is given once. */
function list(choices: Choices): SampleList {
  const inLanguage = (index: 0 | 1) =>
    Object.fromEntries(
      Object.entries(choices).map(([key, text]) => [key, typeof text === 'string' ? text : text[index]]),
    );
  return { en_us: inLanguage(0), de_DE: inLanguage(1) };
}

/** A list that begins with an empty choice, for optional fields. */
const optional = (choices: Choices) => list({ '': '', ...choices });

function namesOf(modules: ModuleName[], name: 'singular' | 'plural'): SampleList {
  const inLanguage = (language: Language) =>
    Object.fromEntries(modules.map((module) => [module, moduleNames[module][name][language]]));
  return { en_us: inLanguage('en_us'), de_DE: inLanguage('de_DE') };
}

const locales: Texts = { en_us: 'en-GB', de_DE: 'de-DE' };

/** The names of weekdays or months, starting with Sunday or January. */
function calendarNames(part: 'weekday' | 'month', length: 'long' | 'short', firstKey: number): SampleList {
  const count = part === 'weekday' ? 7 : 12;
  const inLanguage = (language: Language) => {
    const { format } = new Intl.DateTimeFormat(locales[language], { [part]: length, timeZone: 'UTC' });
    // 1 January 2023 was a Sunday.
    const dates = Array.from({ length: count }, (_, index) =>
      part === 'weekday' ? Date.UTC(2023, 0, 1 + index) : Date.UTC(2023, index, 1),
    );
    return Object.fromEntries(dates.map((date, index) => [String(firstKey + index), format(date)]));
  };
  return { en_us: inLanguage('en_us'), de_DE: inLanguage('de_DE') };
}

const allModules = Object.keys(moduleNames) as ModuleName[];
const subjectModules = subjects.map(({ module }) => module);

const channels: Choices = {
  Phone: ['Phone', 'Telefon'],
  Email: ['Email', 'E-Mail'],
  Message: ['Text message', 'SMS'],
  Visit: ['Visit', 'Besuch'],
};

/** Months from the beginning of this quarter, or the whole year. */
const periods: Choices = {
  0: ['This quarter', 'Dieses Quartal'],
  3: ['Next quarter', 'Nächstes Quartal'],
  12: ['This year', 'Dieses Jahr'],
};

/** The lists of values for fields and screens. */
export const lists: Record<string, SampleList> = {
  moduleList: namesOf(allModules, 'plural'),
  moduleListSingular: namesOf(allModules, 'singular'),
  moduleIconList: list(Object.fromEntries(allModules.map((module) => [module, moduleNames[module].icon]))),
  parent_type_display: namesOf(subjectModules, 'singular'),
  record_type_display: namesOf([...subjectModules, ...Object.values(activityModules)], 'singular'),
  available_language_dom: list({ en_us: 'English', de_DE: 'Deutsch', he_IL: 'עברית' }),

  country_dom: optional({
    Croatia: ['Croatia', 'Kroatien'],
    Finland: ['Finland', 'Finnland'],
    France: ['France', 'Frankreich'],
    Germany: ['Germany', 'Deutschland'],
    Ireland: ['Ireland', 'Irland'],
    Italy: ['Italy', 'Italien'],
    Netherlands: ['Netherlands', 'Niederlande'],
    Poland: ['Poland', 'Polen'],
    Portugal: 'Portugal',
    Spain: ['Spain', 'Spanien'],
    Sweden: ['Sweden', 'Schweden'],
    Switzerland: ['Switzerland', 'Schweiz'],
    'United Kingdom': ['United Kingdom', 'Vereinigtes Königreich'],
  }),
  account_type_dom: optional({
    Customer: ['Customer', 'Kunde'],
    Prospect: ['Prospect', 'Interessent'],
    Partner: 'Partner',
    Supplier: ['Supplier', 'Lieferant'],
    Former: ['Former customer', 'Ehemaliger Kunde'],
  }),
  industry_dom: optional({
    Food: ['Food', 'Lebensmittel'],
    Logistics: ['Logistics', 'Logistik'],
    Retail: ['Retail', 'Handel'],
    Energy: ['Energy', 'Energie'],
    Manufacturing: ['Manufacturing', 'Industrie'],
    Media: ['Media', 'Medien'],
    Travel: ['Travel', 'Reise'],
    Construction: ['Construction', 'Bau'],
    Health: ['Health', 'Gesundheit'],
    Education: ['Education', 'Bildung'],
    Software: 'Software',
  }),
  product_group_dom: optional({
    Ovens: ['Ovens and kitchens', 'Öfen und Küchen'],
    Refrigeration: ['Refrigeration', 'Kühltechnik'],
    ShopFittings: ['Shop fittings', 'Ladenbau'],
    Tracking: ['Fleet tracking', 'Flottenortung'],
    Energy: ['Solar and power', 'Solar und Strom'],
    Maintenance: ['Maintenance', 'Wartung'],
    Training: ['Training', 'Schulung'],
  }),
  service_level_dom: optional({
    Basic: ['Basic: reply within 2 days', 'Basis: Antwort in 2 Tagen'],
    Plus: ['Plus: reply the same day', 'Plus: Antwort am selben Tag'],
    Always: ['Always: day and night', 'Immer: Tag und Nacht'],
  }),

  salutation_dom: optional({
    'Ms.': ['Ms', 'Frau'],
    'Mr.': ['Mr', 'Herr'],
    'Dr.': ['Dr', 'Dr.'],
    'Prof.': ['Prof', 'Prof.'],
  }),
  contact_channel_dom: list(channels),
  spoken_language_dom: list({
    en: ['English', 'Englisch'],
    de: ['German', 'Deutsch'],
    fr: ['French', 'Französisch'],
    es: ['Spanish', 'Spanisch'],
    pt: ['Portuguese', 'Portugiesisch'],
    it: ['Italian', 'Italienisch'],
    nl: ['Dutch', 'Niederländisch'],
    pl: ['Polish', 'Polnisch'],
    fi: ['Finnish', 'Finnisch'],
    ar: ['Arabic', 'Arabisch'],
  }),
  lead_source_dom: optional({
    Recommendation: ['Recommendation', 'Empfehlung'],
    TradeFair: ['Trade fair', 'Messe'],
    Website: ['Website', 'Webseite'],
    ColdCall: ['Our call', 'Unser Anruf'],
    Campaign: ['Mailing', 'Rundschreiben'],
    Partner: 'Partner',
  }),
  lead_status_dom: list({
    New: ['New', 'Neu'],
    Contacted: ['Contacted', 'Kontaktiert'],
    Qualified: ['Qualified', 'Geeignet'],
    Converted: ['Converted', 'Umgewandelt'],
    Dead: ['No interest', 'Kein Interesse'],
  }),

  sales_stage_dom: list({
    Prospecting: ['First contact', 'Erstkontakt'],
    Qualification: ['Need is clear', 'Bedarf geklärt'],
    Proposal: ['Proposal', 'Angebot'],
    Negotiation: ['Negotiation', 'Verhandlung'],
    'Closed Won': ['Won', 'Gewonnen'],
    'Closed Lost': ['Lost', 'Verloren'],
  }),
  sales_status_dom: list({
    New: ['New', 'Neu'],
    'In Progress': ['In progress', 'Läuft'],
    'Closed Won': ['Won', 'Gewonnen'],
    'Closed Lost': ['Lost', 'Verloren'],
  }),
  sales_probability_dom: list({
    Prospecting: '10',
    Qualification: '30',
    Proposal: '60',
    Negotiation: '80',
    'Closed Won': '100',
    'Closed Lost': '0',
  }),
  commit_stage_dom: list({
    include: ['Counted on', 'Eingeplant'],
    upside: ['Possible', 'Möglich'],
    exclude: ['Not counted on', 'Nicht eingeplant'],
  }),
  opportunity_type_dom: optional({
    New: ['New business', 'Neugeschäft'],
    Existing: ['More business', 'Folgegeschäft'],
    Renewal: ['Renewal', 'Verlängerung'],
  }),
  service_duration_unit_dom: list({
    day: ['Days', 'Tage'],
    month: ['Months', 'Monate'],
    year: ['Years', 'Jahre'],
  }),

  case_status_dom: list({
    New: ['New', 'Neu'],
    Assigned: ['Being worked on', 'In Arbeit'],
    'Pending Input': ['Waiting for the customer', 'Wartet auf Kunden'],
    Closed: ['Solved', 'Gelöst'],
    Rejected: ['Rejected', 'Abgelehnt'],
  }),
  case_priority_dom: list({ P1: ['High', 'Hoch'], P2: ['Normal', 'Normal'], P3: ['Low', 'Niedrig'] }),
  case_type_dom: optional({
    Fault: ['Fault', 'Störung'],
    Delivery: ['Delivery', 'Lieferung'],
    Invoice: ['Invoice', 'Rechnung'],
    Question: ['Question', 'Frage'],
  }),

  case_cause_dom: optional({
    Start: ['Does not start', 'Startet nicht'],
    Heat: ['Too hot or too cold', 'Zu heiß oder zu kalt'],
    Noise: ['Noise', 'Geräusche'],
    Late: ['Late', 'Verspätet'],
    Damaged: ['Damaged', 'Beschädigt'],
    Incomplete: ['Something is missing', 'Etwas fehlt'],
    Amount: ['Wrong amount', 'Falscher Betrag'],
    Address: ['Wrong address', 'Falsche Anschrift'],
  }),

  appointment_status_dom: list({
    Planned: ['Planned', 'Geplant'],
    Held: ['Held', 'Stattgefunden'],
    'Not Held': ['Canceled', 'Abgesagt'],
  }),
  call_direction_dom: list({ Outbound: ['Outgoing', 'Ausgehend'], Inbound: ['Incoming', 'Eingehend'] }),
  reminder_time_options: list({
    '-1': ['No reminder', 'Keine Erinnerung'],
    300: ['5 minutes before', '5 Minuten vorher'],
    900: ['15 minutes before', '15 Minuten vorher'],
    1800: ['30 minutes before', '30 Minuten vorher'],
    3600: ['1 hour before', '1 Stunde vorher'],
    86400: ['1 day before', '1 Tag vorher'],
  }),
  repeat_type_dom: optional({
    Daily: ['Daily', 'Täglich'],
    Weekly: ['Weekly', 'Wöchentlich'],
    Monthly: ['Monthly', 'Monatlich'],
    Yearly: ['Yearly', 'Jährlich'],
  }),
  repeat_end_types: list({
    Occurrences: ['Number of times', 'Anzahl'],
    Until: ['Until a date', 'Bis zu einem Tag'],
  }),
  repeat_selector_dom: list({
    None: ['Same day', 'Am selben Tag'],
    Each: ['Days of the month', 'Tage im Monat'],
    On: ['A weekday', 'Ein Wochentag'],
  }),
  repeat_ordinal_dom: optional({
    first: ['First', 'Erster'],
    second: ['Second', 'Zweiter'],
    third: ['Third', 'Dritter'],
    fourth: ['Fourth', 'Vierter'],
    last: ['Last', 'Letzter'],
  }),
  repeat_unit_dom: optional({
    Sun: ['Sunday', 'Sonntag'],
    Mon: ['Monday', 'Montag'],
    Tue: ['Tuesday', 'Dienstag'],
    Wed: ['Wednesday', 'Mittwoch'],
    Thu: ['Thursday', 'Donnerstag'],
    Fri: ['Friday', 'Freitag'],
    Sat: ['Saturday', 'Samstag'],
    Day: ['Day', 'Tag'],
  }),

  task_status_dom: list({
    'Not Started': ['To do', 'Offen'],
    'In Progress': ['In progress', 'In Arbeit'],
    Completed: ['Done', 'Erledigt'],
    Deferred: ['Put off', 'Verschoben'],
  }),
  task_priority_dom: list({ High: ['High', 'Hoch'], Medium: ['Normal', 'Normal'], Low: ['Low', 'Niedrig'] }),
  email_state_dom: list({
    Draft: ['Draft', 'Entwurf'],
    Ready: ['Ready to send', 'Bereit zum Senden'],
    Archived: ['Archived', 'Archiviert'],
  }),
  email_people_dom: namesOf(['Accounts', 'Contacts', 'Leads', 'Users'], 'singular'),
  quote_stage_dom: list({
    Draft: ['Draft', 'Entwurf'],
    Delivered: ['Sent', 'Gesendet'],
    Accepted: ['Accepted', 'Angenommen'],
    Rejected: ['Rejected', 'Abgelehnt'],
  }),
  escalation_status_dom: list({ New: ['New', 'Neu'], Solved: ['Solved', 'Gelöst'] }),
  escalation_source_dom: optional({
    Customer: ['The customer', 'Den Kunden'],
    Colleague: ['A colleague', 'Einen Kollegen'],
  }),
  purchase_history_sort_dom: list({
    'name:asc': ['Name', 'Name'],
    'end_date:desc': ['Latest {{module}} first', 'Neueste {{module}} zuerst'],
  }),
  docusign_envelope_status_list: list({
    created: ['Created', 'Entwurf'],
    sent: ['Sent', 'Gesendet'],
    delivered: ['Delivered', 'Zugestellt'],
    signed: ['Signed', 'Unterschrieben'],
    completed: ['Completed', 'Abgeschlossen'],
    declined: ['Declined', 'Abgelehnt'],
    voided: ['Voided', 'Ungültig'],
  }),
  dom_switch_bool: list({ on: ['Yes', 'Ja'], off: ['No', 'Nein'] }),
  forecasts_options_dataset: list({
    likely: ['Likely', 'Wahrscheinlich'],
    best: ['Best', 'Bestenfalls'],
    worst: ['Worst', 'Schlimmstenfalls'],
  }),
  forecasts_chart_options_group: list({
    forecast: ['Forecast', 'Prognose'],
    sales_stage: ['Stage', 'Phase'],
    probability: ['Probability', 'Wahrscheinlichkeit'],
  }),
  generic_timeperiod_options: list(periods),
  top10_opportunities_duration_options: list(periods),
  history_filter_options: list({
    7: ['Last 7 days', 'Letzte 7 Tage'],
    30: ['Last 30 days', 'Letzte 30 Tage'],
    90: ['Last 90 days', 'Letzte 90 Tage'],
  }),
  opportunity_metrics_dom: list({
    won: ['Won', 'Gewonnen'],
    lost: ['Lost', 'Verloren'],
    active: ['Open', 'Offen'],
  }),
  merge_status_list: list({
    success: ['Done', 'Fertig'],
    processing: ['In progress', 'In Arbeit'],
    error: ['Failed', 'Gescheitert'],
  }),
  user_status_dom: list({ Active: ['Active', 'Aktiv'], Inactive: ['Inactive', 'Inaktiv'] }),
  filter_checkbox_dom: list({ 1: ['Yes', 'Ja'], 0: ['No', 'Nein'] }),

  dom_cal_day_of_week: calendarNames('weekday', 'long', 0),
  dom_cal_day_long: calendarNames('weekday', 'long', 1),
  dom_cal_day_short: calendarNames('weekday', 'short', 1),
  dom_cal_month_long: calendarNames('month', 'long', 1),
  dom_cal_month_short: calendarNames('month', 'short', 1),
};
