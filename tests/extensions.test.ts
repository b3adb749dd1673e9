/*
 * Adds scripts to the app's start page and checks what they change in the running app. The first
 * journey takes them from the documentation, so an example that no longer works fails here. The
 * second uses one script that throws in many hooks and replaces forms, fields, templates and a
 * dashlet, and then visits the screens concerned. Both use the same records on the server, and
 * both add the scripts before they sign in, since the page has to load again with them.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, getTitle, journey } from './journey.ts';

/** What the script below uses of the app. */
interface ExtensionApp {
  api: {
    buildURL(module: string): string;
    call(method: string, address: string): void;
    abortRequest(uid: string): void;
  };
  controller: { navigate(address: string): void };
  data: {
    createBean(
      module: string,
      values: object,
    ): { id: string; get(name: string): string; saveAsync(values: null, options: object): Promise<unknown> };
    /**
     * The uid in the result of fetch is the handle that abortRequest takes.
     */
    createBeanCollection(module: string): { fetch(options: object): { uid: string } };
  };
  events: { trigger(name: string, id: string): void };
}

/**
 * The ids form the end of a dashlet's address, as in Dashboards/day/d1. The failing script
 * registers the type old-stages, and the journey with the documented examples opens the other two.
 */
const dashlets = [
  { id: 'd3', view: { type: 'old-stages', label: 'Old stages' } },
  { id: 'd1', view: { type: 'stages', label: 'Stages' } },
  { id: 'd2', view: { type: 'newcomers', label: 'Latest customers' } },
];

// The accounts get their names in lower case as ids, which gives addresses such as
// Accounts/bakery. The deals are numbered from deal-0 to deal-2.
journey.override('server', {
  data: {
    records: {
      Accounts: ['Bakery', 'Mill', 'Quay'].map((name) => ({ id: name.toLowerCase(), name })),
      Opportunities: ['New', 'New', 'Won'].map((sales_stage, id) => ({ id: `deal-${id}`, sales_stage })),
      Dashboards: [
        {
          id: 'day',
          name: 'My day',
          dashboard_module: 'Home',
          default_dashboard: true,
          metadata: { dashlets },
        },
      ],
    },
    links: {},
  },
});

/** The examples of the documentation, each as a script of its own. */
async function readExamples(): Promise<string> {
  // The path counts from the working directory, so the tests have to start in the folder that
  // contains docs.
  const text = await readFile('docs/extensions.md', 'utf8');
  // Each alternative has its own group, and the one that didn't match stays undefined. The s flag
  // lets the dot cross line ends, and the lazy quantifier stops at the first closing mark, so that
  // two examples don't merge into one.
  const examples = [...text.matchAll(/<script type="module">(.*?)<\/script>|```js\n(.*?)```/gs)];
  // Every example becomes a module of its own. Equal names at the top of two examples don't clash
  // then, and an error in one doesn't stop the next.
  return examples.map(([, markup, code]) => `<script type="module">${markup ?? code}</script>`).join('');
}

/**
 * Puts the scripts at the end of the start page's body. The page is already open without them, so
 * the route is set first and the reload then fetches the page through it. The server's status and
 * headers are kept, and only the body changes.
 */
async function addScripts(page: Page, scripts: string): Promise<void> {
  await page.route('/', async (route) => {
    const answer = await route.fetch();
    const body = (await answer.text()).replace('</body>', `${scripts}</body>`);
    await route.fulfill({ response: answer, body });
  });
  await page.reload();
}

journey(
  'the examples in the documentation add a field, a screen and dashlets, and change a form',
  async ({ app, page }) => {
    const field = { module: 'Accounts', name: 'rating_c', type: 'stars', label: 'Stars' };
    await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
    await addScripts(page, await readExamples());
    await enter(page);

    await page.getByRole('button', { name: 'Main menu' }).click();
    await page.getByRole('link', { name: 'Visits' }).click();
    await getTitle(page, 'Visits').waitFor();
    // The comparison covers all links on the screen and their order, so an extra link would fail
    // it as well.
    await expect.poll(() => page.getByRole('link').allTextContents()).toEqual(['Bakery', 'Mill', 'Quay']);

    const stars = page.getByLabel('Stars');
    const save = page.getByRole('button', { name: 'Save' });
    // The second round changes a value that is already stored. The exact text of two stars doesn't
    // match a screen that still shows three.
    for (const count of ['3', '2']) {
      await page.goto('/#Accounts/bakery/edit');
      await stars.fill(count);
      await save.click();
      // The form disappears when the save is through. Opening the next address earlier could leave
      // the form with its changes unsaved.
      await save.waitFor({ state: 'detached' });
      await page.goto('/#Accounts/bakery');
      await page.getByText('★'.repeat(Number(count)), { exact: true }).waitFor();
    }
    await page.goto('/#Accounts/bakery/edit');
    expect(await stars.inputValue()).toBe('2');

    await page.goto('/#Notes/create');
    await page.getByLabel('Subject').fill('Ask for the key');
    // "No" has to leave the form open, because the second round presses Save in the same form and
    // answers "Yes".
    for (const answer of ['No', 'Yes']) {
      await save.click();
      await page.getByText('Save without a text?').waitFor();
      await page.getByRole('button', { name: answer }).click();
    }
    await page.getByText('Thank you!').waitFor();

    await page.goto('/#Dashboards/day/d1');
    await page.getByText('New').first().waitFor();
    await page.goto('/#Dashboards/day/d2');
    await page.getByRole('link', { name: 'Mill' }).click();
    await getTitle(page, 'Mill').waitFor();
  },
);

/** A script that fails where it can, and replaces much of the app. */
const busyExtension = `<script type="module">
  const fail = () => { throw new Error('The extension fails'); };
  app.customizationApi.setConfigOverrideFn(fail);
  app.customizationApi.registerMainMenuItem({ label: 'Robots', route: 'Robots', isVisible: fail });
  app.customizationApi.registerRecordAction({
    name: 'robot', label: 'Send a robot', types: ['right-menu-detail'], stateHandlers: { isVisible: fail },
  });
  for (const name of ['app:init', 'app:start', 'app:sync', 'app:sync:complete', 'router:start', 'router:init']) {
    app.events.on(name, () => { throw new Error('The extension fails on ' + name); });
  }
  app.routing.after = fail;
  app.events.on('app:sync:complete', () => {
    app.metadata.getView('Opportunities', 'list').listItemTpl = 'missing-template';
  });
  app.error.handleServerError = () => app.alert.show('own', { level: 'error', messages: 'Ask Bob about the server.' });

  await app.areas.loadViews([{ baseType: 'edit' }]);
  const Form = app.componentRegistry.getViewClass('edit');
  class WatchingForm extends Form {
    initialize(options) {
      super.initialize(options);
      this.qxContext.addListener('name', fail);
    }
  }
  app.customizationApi.register(WatchingForm, { baseType: 'edit' });

  const notes = { baseType: 'edit', module: 'Notes' };
  await app.areas.loadViews([notes]);
  class FailingForm extends app.componentRegistry.getViewClass(notes) {
    async save(...options) {
      const { result } = await super.save(...options);
      app.alert.show('outcome', { level: 'info', messages: 'Outcome: ' + result });
    }
    _getSavingTasks = () => [(done) => done(new Error('The step fails'))];
  }
  app.customizationApi.register(FailingForm, notes);

  class MarkedPhone extends app.componentRegistry.getFieldClass({ baseType: 'phone' }) {
    _render() {
      super._render();
      this.$el.append('<b>Extension 7</b>');
    }
  }
  app.customizationApi.register(MarkedPhone, { metadataType: 'phone', module: 'Accounts' });
  for (const place of [{ baseType: 'taggable' }, { baseType: 'list', module: 'Comments' }]) {
    await app.areas.loadViews([place]);
    class KindView extends app.componentRegistry.getViewClass(place) {
      onAfterRender() {
        super.onAfterRender();
        this.$el.append('<b>Be kind.</b>');
      }
    }
    app.customizationApi.register(KindView, place);
  }
  app.template.add('f.enum.list.Opportunities', ({ value }) => '<i>' + app.utils.escapeHtml(value) + '!</i>');

  const { ChartDashletView } = await app.areas.load('dashlets');
  class OldStages extends ChartDashletView {
    loadChartData(callback) {
      this.apiCall('read', app.api.buildURL('Opportunities'), null, {
        success: ({ records }) => callback(null, { data: records }),
        error: callback,
      });
    }
    prepareChartObject() {
      this.chart = this.charts.charts.pieChart();
      this.chartData = { data: [{ key: 'Deals', value: 3 }] };
    }
    renderChart() {
      if (!super.renderChart()) return;
      const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
      svg.classList.add('fravel');
      this.$('.fv-chart').append(svg);
      this.charts.drawOn(svg, this.chart, this.chartData);
    }
    onBeforeHide() {
      fail();
    }
  }
  app.customizationApi.register(OldStages, { metadataType: 'old-stages' });
</script>`;

/** Runs before the app exists. The server's rule assigns urgent cases to somebody. */
const earlyScript = `KORVEL = { forms: { AssignToAction: class {
  setContext(context) { this.context = context; }
  exec() { this.context.setValue('name', 'Urgent!'); }
} } }`;

journey(
  'an extension can fail and replace parts of the app without harm to others',
  async ({ app, page }) => {
    // An init script runs before the page's own scripts at every load, so it also takes effect
    // after the reload in addScripts. Anything that addScripts adds would come too late for it.
    await page.addInitScript(earlyScript);
    await addScripts(page, busyExtension);
    await enter(page);

    await page.goto('/#Opportunities');
    // The exclamation mark comes from the script's template for enum fields in this list. The
    // script also names a missing template for the list's rows, which mustn't keep them from being
    // drawn.
    await page.getByText('Won!').waitFor();
    await page.goto('/#Accounts/bakery');
    await page.getByText('Extension 7').first().waitFor();
    await page.getByRole('tab', { name: 'Activity Stream' }).click();
    await page.getByRole('button', { name: 'Share something with your colleagues' }).click();
    // The script adds this text to two kinds of view, taggable and the list of comments. It is
    // therefore looked for before the comment is sent, and again in the article.
    await page.getByText('Be kind.').waitFor();
    await page.getByRole('textbox', { name: 'Comment' }).fill('Hello');
    await page.getByRole('button', { name: 'Comment' }).click();
    await page.getByRole('article').getByText('Be kind.').waitFor();
    await page.goto('/#Accounts/bakery/edit');
    // The script's form class has a listener that throws. The Save button shows that the form is
    // drawn all the same.
    await page.getByRole('button', { name: 'Save' }).waitFor();
    await page.getByText('Extension 7').first().waitFor();
    await page.goto('/#Notes/create');
    await page.getByRole('button', { name: 'Save' }).click();
    // One of the form's saving steps hands over an error. The message appears only if the
    // inherited save still resolves, with "error" as its result, because a rejected promise would
    // skip the alert.
    await page.getByText('Outcome: error').waitFor();
    await page.goto('/#Dashboards/day/d3');
    // The script draws a single entry instead of the deals it has loaded, so there is one slice to
    // find. Its onBeforeHide throws when the dashlet is left, and the steps that follow show that
    // the app goes on.
    await page.locator('.fv-chart .fv-slice').waitFor();

    // A filter that only the server knows, as another script has saved it.
    const name = await page.evaluate(async () => {
      const { app: client } = globalThis as unknown as { app: ExtensionApp };
      client.controller.navigate('Accounts');
      const filter = client.data.createBean('Filters', {
        name: 'Mills',
        module_name: 'Accounts',
        filter_definition: [{ name: { $starts: 'Mi' } }],
      });
      // Awaited before the event, so that the server already has the filter when the app hears of
      // its id.
      await filter.saveAsync(null, { fields: ['name', 'module_name', 'filter_definition'] });
      client.events.trigger('app:filters:changed', filter.id);
      return filter.get('name');
    });
    await page.getByRole('button', { name }).waitFor();
    await getTitle(page, 'Accounts').waitFor();

    const isAborted = await page.evaluate(() => {
      const { app: client } = globalThis as unknown as { app: ExtensionApp };
      // Only the complete callback settles this promise, so the journey would hang if an aborted
      // request never completed. The abort follows in the same turn as the fetch, before an answer
      // can arrive.
      return new Promise((resolve) => {
        const complete = ({ aborted }: { aborted: boolean }) => resolve(aborted);
        const request = client.data.createBeanCollection('Accounts').fetch({ complete });
        client.api.abortRequest(request.uid);
      });
    });
    expect(isAborted).toBe(true);

    await app.fail({ path: 'Accounts*', status: 500 });
    await page.evaluate(() => {
      const { api } = (globalThis as unknown as { app: ExtensionApp }).app;
      // Passes no callbacks, so nothing in this call deals with the error. The text awaited below
      // comes from the script's replacement for handleServerError.
      api.call('read', api.buildURL('Accounts'));
    });
    await page.getByText('Ask Bob about the server.').waitFor();

    // The server's rules for fields also apply in a module with its own form.
    await page.goto('/#RevenueLineItems/create');
    const start = page.getByLabel('Service starts');
    await page.getByText('Is a service').waitFor();
    // isVisible answers at once and would also be false on an empty page. The wait for "Is a
    // service" makes sure that the form is drawn.
    expect(await start.isVisible()).toBe(false);
    await page.getByText('Is a service').click();
    await start.waitFor();

    await page.goto('/#Cases/create');
    await page.getByRole('button', { name: 'Discard' }).click();
    // Choosing P1 triggers the server's rule that assigns the case. The early script has put its
    // own class in the place of that action, so the subject is filled instead.
    await page.getByLabel('Priority').selectOption('P1');
    await expect.poll(() => page.getByLabel('Subject').inputValue()).toBe('Urgent!');
  },
);
