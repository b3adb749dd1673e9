import type { Page } from 'playwright';

/** A screen: its address, the buttons and tabs to tap there, and what it then shows. */
type Screen = [address: string, controls: string[], text: string];

/** Every kind of screen that a signed-in user can open. */
export const SCREENS: Screen[] = [
  ['Search', [], 'Recently Viewed'],
  ['Search', ['Main menu'], 'Log Out'],
  ['Accounts', ['Filter:', 'Build Filter'], 'Add a condition'],
  ['Accounts', ['Arrange the list'], 'Phone'],
  ['Accounts/account-1', ['Related'], 'Contacts'],
  ['Accounts/account-1', ['Dashboards'], 'Signatures'],
  ['Accounts/account-1', ['Map'], 'Directions'],
  ['Accounts/account-1/related-maps', [], 'Lisbon'],
  ['Accounts/account-1/edit', ['Travessa'], 'Postal code'],
  ['Accounts/account-1/link/contacts/associate', [], "Bram 't Hart"],
  ['Accounts/account-1', ['Actions', 'Create a related record'], 'Cancel'],
  ['Accounts/account-1/edit', [], 'Travessa'],
  ['Contacts/create', [], 'New Contact'],
  ['Contacts/create', ['Account'], 'Amber Coast Press'],
  ['Calendar', [], 'Plan the new showroom'],
  ['Calendar', [String(new Date().getFullYear())], 'Today'],
  ['Calendar', ['Show a day'], '12:00'],
  ['Calendar', ['Calendar Settings'], 'Week start day'],
  ['Activities', [], 'We have won the tender'],
  ['Emails/email-1', [], 'Height: 205 cm'],
  ['Emails/create', ['Message'], 'Bold'],
  ['Quotes/quote-1', ['Line items'], 'Fitting and training'],
  ['Quotes/quote-1/edit', ['Line items'], 'New Group of line items'],
  ['Opportunities/opportunity-1/edit', [], 'Delete'],
  ['Opportunities/create', ['Line items'], 'New Line item'],
  ['Meetings/create', ['Repeats'], 'Done'],
  ['Notes/create', [], 'New Note'],
  ['Tasks/task-1/edit', [], 'Delete'],
  ['Leads/lead-1', ['Convert'], 'Inês Duarte'],
  ['zulo_Inbox/inbox-2/process-2', [], 'Credit check'],
  ['DocumentMerges', [], 'Offer for the oven line'],
  ['Dashboards/dashboard-1', ['Pipeline'], 'Negotiation'],
  ['Dashboards/dashboard-1', ['Google Drive'], 'Price lists'],
  ['Dashboards/dashboard-1', ['Canteen'], 'Canteen'],
  ['Dashboards/dashboard-2/d1', [], 'Manufacturing'],
  ['Dashboards/dashboard-2/d5', [], 'Wren Trading'],
  ['Dashboards/dashboard-2/d5', ['Choose columns'], 'Reset sorting'],
  ['Settings', [], 'Font Size'],
  ['NotificationSettings', [], 'Mentions'],
  ['CallerIdSettings', [], 'Go to Settings'],
  ['Offline', [], 'Always work offline'],
  ['Offline/offlineStats', [], 'Records on this device'],
  ['Offline/TxLog', [], 'No changes are waiting'],
  ['About', [], 'App Version'],
  ['Nonsense', [], 'Open on the website'],
];

/**
 * Opens a screen by its address. Taps the last match: on a tablet, the list beside it has buttons with the same names.
 * For a user with another language, `translate` finds their texts.
 */
export async function openScreen(
  page: Page,
  [address, controls, text]: Screen,
  translate: (english: string) => string | RegExp = (english) => english,
): Promise<void> {
  await page.goto(`/#${address}`);
  for (const control of controls) {
    const name = translate(control);
    await page.getByRole('button', { name }).or(page.getByRole('tab', { name })).last().click();
  }
  const landmarks = page.getByText(translate(text)).or(page.getByLabel(translate(text)));
  await landmarks.filter({ visible: true }).first().waitFor();
}
