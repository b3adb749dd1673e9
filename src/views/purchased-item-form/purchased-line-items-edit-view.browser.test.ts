import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { readPopulateList } from '../../framework/records/populate-list';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { getEditForm } from '../edit/edit-view';
import { TakenValues } from '../edit/taken-values';
import purchasedItemForm from '.';

test('calculates the end of a service from the entered values, but the user can also enter it', async () => {
  const network = startScreens();
  enterArea(purchasedItemForm);
  app.controller.navigate('PurchasedLineItems/p1/edit');
  await network.answer('PurchasedLineItems/p1', {
    id: 'p1',
    service: true,
    service_start_date: '2026-03-01',
    service_duration_value: 1,
    service_duration_unit: 'year',
    service_end_date: '2027-03-31',
  });
  const item = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.model;
  const getEnd = () => item?.get('service_end_date');
  expect(getEnd()).toBe('2027-03-31');
  await page.getByLabelText('Runs for').fill('2');
  await userEvent.tab();
  expect(getEnd()).toBe('2028-02-29');
  await page.getByLabelText('Unit', { exact: true }).selectOptions('Months');
  expect(getEnd()).toBe('2026-04-30');
  item?.set('service_start_date', '2026-04-01');
  expect(getEnd()).toBe('2026-05-31');
  item?.set('service_end_date', '2026-06-15');
  expect(getEnd()).toBe('2026-06-15');
});

test('keeps entered values when the purchase and its product arrive after an outage, and a save waits for the rest', async () => {
  const network = startScreens();
  enterArea(purchasedItemForm);
  app.controller.navigate('Purchases/p1/link/purchasedlineitems/create');
  await network.next('Purchases/p1');
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.$el.trigger('pointerdown');
  form?.model?.set('discount_price', '70');
  await network.answer('Purchases/p1', {}, 503);
  await expect.poll(() => form?.model?.get('purchase_id')).toBe('p1');
  app.events.trigger('network:changed');
  await network.answer('Purchases/p1', { id: 'p1', name: 'Ovens', product_template_id: 'oven' });
  await network.answer('ProductTemplates/oven', {}, 503);
  form?.model?.set('name', 'Big oven');
  app.events.trigger('network:changed');
  form?.save();
  const product = { id: 'oven', name: 'Deck oven', discount_price: '90', renewable: true };
  await network.answer('ProductTemplates/oven', product);
  const { body } = await network.next('p1/link/purchasedlineitems?');
  expect(JSON.parse(String(body))).toMatchObject({
    name: 'Big oven',
    discount_price: '70',
    renewable: true,
  });
});

test('a product that the user has removed in the meantime changes nothing', async () => {
  const network = startScreens();
  enterArea(purchasedItemForm);
  app.controller.navigate('Purchases/p1/link/purchasedlineitems/create');
  await network.answer('Purchases/p1', { id: 'p1', name: 'Ovens', product_template_id: 'oven' });
  const item = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.model;
  const entered = { product_template_id: '', service_duration_value: 2, service_duration_unit: 'month' };
  item?.set(entered);
  await network.answer('ProductTemplates/oven', { id: 'oven', name: 'Deck oven', discount_price: '90' });
  expect(item?.attributes).toMatchObject(entered);
  expect(item?.get('discount_price')).toBeUndefined();
});

test.each([
  ['for which it was bought', 'PurchasedLineItems/i1/edit'],
  ['that the user has entered', 'PurchasedLineItems/create'],
])(
  'an item keeps the price %s when the user chooses another purchase, and another',
  async (_what, address) => {
    const network = startScreens();
    enterArea(purchasedItemForm);
    app.controller.navigate(address);
    const values = { product_template_id: 'oven', quantity: '2', discount_price: '70' };
    if (address.endsWith('edit')) await network.answer('PurchasedLineItems/i1', { id: 'i1', ...values });
    const findForm = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
    await expect.poll(() => findForm() !== undefined).toBe(true);
    const { model, unsaved } = findForm() ?? {};
    unsaved?.begin();
    model?.set(values);
    for (const purchase_name of ['Ovens', 'Kitchens']) {
      model?.set({ purchase_name });
      const isAsked = network.log.some((request) => request.includes('ProductTemplates/oven'));
      if (isAsked) await network.answer('ProductTemplates/oven', { id: 'oven', discount_price: '90' });
      expect(model?.attributes).toMatchObject(values);
    }
  },
);

test('an item keeps what comes with the product that the user has chosen before the purchase arrives', async () => {
  const network = startScreens();
  enterArea(purchasedItemForm);
  app.controller.navigate('Purchases/p1/link/purchasedlineitems/create');
  await network.next('Purchases/p1');
  const { model, unsaved } = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView()) ?? {};
  if (!model) throw new Error('There is no form.');
  unsaved?.begin();
  model.set({ service: true });
  const fridge = { product_template_id: 'fridge', product_template_name: 'Fridge' };
  const own = { service: false, discount_price: '70' };
  const populations = readPopulateList(Object.keys(own));
  TakenValues.of(model).replace('product_template_id', populations, fridge, own);
  for (const status of [503, 200]) {
    await network.answer('Purchases/p1', { id: 'p1', name: 'Ovens', product_template_id: 'oven' }, status);
    expect(model.attributes).toMatchObject({ ...fridge, ...own, purchase_id: 'p1' });
    app.events.trigger('network:changed');
  }
});

test('a restored draft of a service has the dates and amounts that the form had', async () => {
  const network = startScreens();
  enterArea(purchasedItemForm);
  const getItem = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  const answerPurchase = () =>
    network.answer('Purchases/p1', { id: 'p1', name: 'Ovens', product_template_id: 'oven' });
  const answerProduct = async () => {
    const product = { id: 'oven', name: 'Deck oven', discount_price: '90', service: false };
    const noService = { service_duration_value: '', service_duration_unit: '' };
    await network.answer('ProductTemplates/oven', { ...product, ...noService });
    await expect.poll(() => getItem()?.model?.get('name')).toBe('Deck oven');
  };
  app.controller.navigate('Purchases/p1/link/purchasedlineitems/create');
  await answerPurchase();
  await answerProduct();
  const { model, unsaved } = getItem() ?? {};
  model?.set({ date_closed: '2026-03-01' });
  unsaved?.begin();
  model?.set({ service: true });
  model?.set({ service_end_date: '2026-06-15', discount_price: '' });
  const entered = { ...model?.attributes };
  expect(entered).toMatchObject({ service_start_date: '2026-03-01', service_duration_unit: 'day' });
  // The session expires.
  app.controller.clean({ disposeAll: true });
  app.navigation.manager.refresh();
  const restored = getItem()?.model;
  expect(restored?.attributes).toEqual(entered);
  await answerPurchase();
  await network.answer('ProductTemplates/oven', {}, 503);
  expect(restored?.attributes).toEqual(entered);
  app.events.trigger('network:changed');
  await answerProduct();
  expect(restored?.attributes).toEqual(entered);
  // The phone doesn't know the name of another product yet.
  const mixer = { product_template_id: 'mixer' };
  if (restored) TakenValues.of(restored).replace('product_template_id', readPopulateList(['name']), mixer);
  expect(restored?.get('name')).toBeFalsy();
});
