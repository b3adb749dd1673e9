import { describe, expect } from 'vitest';
import type { Fault } from '../server/index.ts';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey, startBusySync } from './journey.ts';

journey('a user answers an email, saves the answer as a draft, and then sends it', async ({ page }) => {
  await enter(page, 'sally');
  await page.goto('/#Emails');
  await page.getByText('Width of the oven').click();
  await page.getByRole('button', { name: 'Reply', exact: true }).click();
  await page.getByLabel('Subject').fill('Re: It fits');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Save as draft' }).click();
  await getTitle(page, 'Re: It fits').waitFor();

  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('button', { name: 'Template' }).click();
  await page.getByText('Thank you for your visit').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Send' }).click();
  await getTitle(page, 'Thank you for your visit').waitFor();
  await page.getByRole('button', { name: 'Forward' }).waitFor();
  await page.getByText('It was a pleasure').waitFor();
});

journey('a text stays in the email when another signature is chosen', async ({ page }) => {
  await enter(page, 'sally');
  await page.goto('/#Emails/create');
  const text = page.frameLocator('.html-editor__text');
  for (const words of ['See you', ' on Monday']) {
    await page.getByRole('button', { name: 'Edit: Message' }).click();
    await text.getByText('Kind regards').waitFor();
    await page.locator('.html-editor__text').click({ position: { x: 100, y: 500 } });
    await page.keyboard.type(words);
    await page.getByRole('button', { name: 'Save' }).click();
  }
  await page.getByRole('button', { name: 'Signature' }).click();
  await page.getByText('Short').click();
  const message = page.frameLocator('.iframe--description_html');
  await message.getByText('Kind regards').waitFor({ state: 'detached' });
  await message.getByText('See you on Monday').waitFor();
});

/** Simulates a phone with an unstable connection, with and without offline mode. */
describe.each([true, false])('with offline mode %s', (offline) => {
  journey.override({ server: { offline } });

  journey('an email is sent once to every recipient, even when responses are lost', async ({ app, page }) => {
    await enter(page, 'sally');
    await page.goto('/#Emails');
    await page.getByText('Width of the oven').click();
    const attempts: [subject: string, fault: Fault, taps: string[]][] = [
      // A browser repeats such a request by itself.
      ['Dropped once', { path: 'Emails', drop: 'after', times: 1 }, []],
      ['Sent again', { path: 'Emails', drop: 'after' }, ['Send']],
      ['Never arrived', { path: 'Emails', drop: 'before' }, ['Send']],
      ['Given up too late', { path: 'Emails', drop: 'after' }, ['Cancel', 'Save as draft']],
    ];
    for (const [subject, fault, taps] of attempts) {
      await page.getByRole('button', { name: 'Reply', exact: true }).click();
      await page.getByLabel('Subject').fill(subject);
      await app.fail({ method: 'POST', ...fault });
      await page.getByRole('button', { name: 'Send', exact: true }).click();
      if (taps.length) await page.getByText("Can't reach the server.").waitFor();
      await app.recover();
      for (const name of taps) await page.getByRole('button', { name, exact: true }).click();
      await page.getByText('Sent', { exact: true }).first().waitFor();
      await getTitle(page, subject).waitFor();
    }
    const outbox = await (await fetch(`${app.address}/_sample/outbox`)).json();
    expect(outbox).toMatchObject(
      attempts.map(([subject]) => ({ subject, recipients: [expect.any(String)] })),
    );
  });
});

journey(
  'a forwarded email takes its files along: as a draft whose response is lost, and when it is forwarded again',
  async ({ app, page }) => {
    const tap = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const addRecipient = async () => {
      await page.getByRole('button', { name: /^To\b/ }).click();
      await page.keyboard.type('fitter@x.example');
      await tap('Send');
      await page.getByText('Sent', { exact: true }).first().waitFor();
    };
    await startBusySync(page);
    await page.goto('/#Emails');
    await page.getByText('Plan of the new shop').click();
    await tap('Forward');
    await tap('Remove: shop-front.jpg');
    await app.fail({ method: 'POST', path: 'Emails', drop: 'after' });
    await tap('Cancel');
    await tap('Save as draft');
    await getTitle(page, 'FW: Plan of the new shop').waitFor();
    // The phone asks whether the server has the draft before it would send it again.
    const arrival = page.waitForResponse((answer) => /\/Emails\?.*\bmax_num=1\b/.test(answer.url()));
    await app.recover();
    await arrival;
    await page.getByRole('button', { name: /, Edit$/ }).click();
    await addRecipient();
    await tap('Forward');
    await addRecipient();

    const outbox = await (await fetch(`${app.address}/_sample/outbox`)).json();
    expect(outbox).toMatchObject([{ files: ['plan.pdf'] }, { files: ['plan.pdf'] }]);
    const sally = await signInAt(app.address, 'sally');
    const { body } = await sally.send('GET Emails/email-4');
    expect(body.attachments_collection.records).toHaveLength(2);
  },
);

/** An attacker's email: none of it may run or replace the app, and only its picture may load. */
const hostileMail = {
  name: '<img src=x onerror="document.title = \'hacked\'"> Urgent: your account',
  state: 'Archived',
  description_html: `<style>body { display: none }</style><p onclick="document.title = 'hacked'">Locked</p>
    <script>document.title = 'hacked'</script><iframe src="https://attacker.example/"></iframe>
    <img src="https://attacker.example/pixel.gif" onerror="document.title = 'hacked'">
    <a href="https://attacker.example/" target="_top" style="-webkit-user-modify: read-only">Unlock now</a>`,
};

journey(
  "a user can answer a hostile email: it loads only its picture, and can't replace the app",
  async ({ app, page }) => {
    const asked = new Set<string>();
    await page.context().route('https://attacker.example/**', (route) => {
      asked.add(route.request().url());
      return route.abort();
    });
    await (await signInAt(app.address, 'sally')).send('POST Emails', { body: hostileMail });
    await enter(page, 'sally');
    await page.goto('/#Emails');
    await page.getByText('Urgent: your account').click();
    await page.getByRole('button', { name: 'Reply', exact: true }).click();
    await page.getByRole('button', { name: 'Edit: Message' }).click();
    const text = page.frameLocator('.html-editor__text');
    await text.getByText('From:').waitFor();
    await text.getByText('Unlock now').click();
    await text.getByText('From:').click();
    expect([...asked]).toEqual(['https://attacker.example/pixel.gif']);
    expect(await page.title()).not.toContain('hacked');
  },
);
