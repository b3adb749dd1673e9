import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { TarvoView } from '../tarvo-view';
import { setUpApp } from '../test-app';

test('a list renders each record with the data and the template that it sets for it', () => {
  interface Row {
    id: string;
    name: string;
  }

  class List extends TarvoView {
    override template = 'list';
    records = [
      { id: 'a', name: '<b>' },
      { id: 'b', name: 'Bo' },
      { id: 'c', name: 'Cy' },
    ];
    getListItemDataProvider = ({ id }: Row): string => (id === 'b' ? 'loud' : 'unknown');
    getListItemTpl = ({ id }: Row): string => (id === 'c' ? 'missing' : 'item');
  }
  setUpApp({ list: '{{listItems records this}}', item: '<p>{{name}}</p>' });
  const storage = {
    ListItem: { prepareItemData: ({ name }: Row) => ({ name }) },
    loud: { prepareItemData: ({ name }: Row) => ({ name: `${name}!` }) },
  };
  Object.assign(app, { listItemDataProviders: { storage } });
  const list = app.view.createView({ name: List });
  list.render();
  expect(list.$el.html()).toBe('<p>&lt;b&gt;</p><p>Bo!</p>');
});

test('a field only needs its name', () => {
  class Card extends TarvoView {
    override template = 'card';
    industry = { name: 'industry', type: 'varchar' };
  }
  setUpApp({
    card: '{{fieldByName "my_favorite" this}}{{fieldByName industry this}}{{fieldByName missing this}}',
  });
  Object.assign(app.metadata, { fieldTypeMap: { varchar: 'text' } });
  const card = app.view.createView({ name: Card, module: 'Accounts' });
  card.render();
  const fields = [...card.fields.values()];
  expect(fields.map(({ name, type }) => [name, type])).toEqual([
    ['my_favorite', 'favorite'],
    ['industry', 'text'],
  ]);
  expect(card.industry.type).toBe('varchar');
});
