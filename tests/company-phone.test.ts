/*
 * Takes a new user through the whole start on a simulated phone, once per system: the company's
 * setting, the sign-in service, permissions, preferences, a notification and a call. The outer
 * page plays the phone and triggers events through `happen`, while the app runs in a frame and is
 * observed through `phone`. The steps build on each other, so their order can't change.
 */
import { describe } from 'vitest';
import { describeSignIn } from '../build/local-run-plugin.ts';
import { changeSettings, getTitle, journey } from './journey.ts';

/**
 * The notification refers to this lead by its id, and the call by its number.
 */
const amy = { id: 'amy', first_name: 'Amy', last_name: 'Rowe', phone_work: '+44 20 555 0107' };

journey.override('server', { signIn: 'identity', data: { records: { Leads: [amy] }, links: {} } });

describe.each(['iPhone', 'Android'])('on an %s that the company has set up', (system) => {
  journey('a new user signs in, gets a lead, and sees who is calling', async ({ app, page }) => {
    await page.setViewportSize({ width: 1300, height: 1200 });
    const { host } = new URL(app.address);
    const loginSettings = { ...describeSignIn('identity', host), defaultServerUrl: '' };
    // Has to precede the opening of the phone, since the app in the frame starts with these
    // settings.
    await changeSettings(page, { siteUrl: '', loginSettings });
    await page.goto('/phone');
    const phone = page.frameLocator('iframe');
    const happen = async (what: string, value: string, button: string) => {
      await page.getByLabel(what).fill(value);
      await page.getByRole('button', { name: button }).click();
    };

    await page.getByLabel(system).check();
    // The app is already asking for a server when the company's setting arrives, so it has to
    // react while it runs.
    await phone.getByLabel('Server URL').waitFor();
    await happen('Set by the company', `no-ssl://${host}`, 'Apply');
    await phone.getByRole('heading', { name: 'Welcome' }).waitFor();
    await phone.getByRole('button', { name: 'Continue' }).click();
    // The service has its own frame inside a dialog of the app, two frames below the page.
    const service = phone.frameLocator('dialog iframe');
    await service.getByLabel('Name').fill('sally');
    await service.getByLabel('Password').fill('sally');
    await service.getByRole('button', { name: 'Sign in' }).click();
    await phone.getByRole('button', { name: 'Enable' }).click();
    await phone.getByRole('button', { name: 'Allow', exact: true }).click();
    await getTitle(phone, 'Global Search').waitFor();

    await happen('Link into the app', 'Settings', 'Open');
    await phone.getByLabel('Font Size').selectOption('Large');
    await phone.getByLabel('Start Screen').selectOption('Specific Module');
    await phone.getByLabel('Selected Module').selectOption('Leads');
    await phone.getByRole('button', { name: 'Save' }).click();
    // Saving leads back to the search. The chosen start screen shows only when the app is opened
    // again, below.
    await getTitle(phone, 'Global Search').waitFor();
    await phone.locator('html[style*="16px"]').waitFor();
    await happen('Link into the app', '', 'Open');
    await getTitle(phone, 'Leads').waitFor();

    await happen('Notification about a record', 'Leads/amy', 'Tap');
    await getTitle(phone, 'Amy Rowe').waitFor();
    await happen('Link into the app', 'CallerIdSettings', 'Open');
    // The digit belongs to the time of a finished download. A call before that could find no name.
    await phone.getByText(/Last Sync: \d/).waitFor();
    await happen('Incoming call', amy.phone_work, 'Ring');
    await phone.getByRole('dialog', { name: 'Amy Rowe' }).waitFor();
  });
});
