/*
 * Causes two crashes in the running app and reads the reports that reach the test server. They
 * have to contain the trail that led to the crash, but no names of customers or users and no
 * tokens.
 */
import { expect } from 'vitest';
import { changeSettings, enter, getTitle, journey } from './journey.ts';

interface CrashReport {
  exception: { values: { type: string; value: string }[] };
  breadcrumbs: { category: string; data: object }[];
  tags: object;
}

journey.override('server', {
  data: { records: { Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }] }, links: {} },
});

journey(
  'a crash report says what led to the crash, without customer data or secrets',
  async ({ app, page }) => {
    const url = `${app.address.replace('://', '://key@')}/_sample/1`;
    await changeSettings(page, { sentry: { url } });
    await enter(page);
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Harbour Bakery').waitFor();
    // Timers make both errors escape: thrown directly, they would only reject this call. The
    // second is a rejected promise with a plain object, not an `Error`.
    await page.evaluate(() => {
      setTimeout(
        () => {
          throw new Error('No answer from https://crm.example/rest?access_token=s3cret');
        },
        0,
        'Harbour, an argument of a timer',
      );
      setTimeout(() => Promise.reject({ name: 'Harbour, the record of an error' }));
    });

    const readReports = async (): Promise<CrashReport[]> =>
      (await fetch(`${app.address}/_sample/crashes`)).json();
    await expect.poll(async () => (await readReports()).length).toBe(2);
    const reports = await readReports();
    // The reports can arrive in either order, so the type picks the right one.
    const [report] = reports.filter(({ exception }) => exception.values[0]?.type === 'Error');
    expect(report?.exception.values[0]?.value).toBe('No answer from https://crm.example/rest');
    expect(report?.tags).toMatchObject({ native: true });
    const read = { label: 'data-manager.sync', method: 'read', module: 'Accounts', modelId: 'bakery' };
    expect(report?.breadcrumbs.map(({ data }) => data)).toContainEqual(expect.objectContaining(read));
    // Searches both reports as a whole, including fields that the interface above doesn't list.
    expect(JSON.stringify(reports)).not.toMatch(/Harbour|s3cret|sally|infer_ip":"auto/);
  },
);
