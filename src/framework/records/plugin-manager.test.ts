import { expect, test, vi } from 'vitest';
import { PluginManager } from './plugin-manager';

test('adds the plugins that a component lists and has not disabled', () => {
  const plugins = new PluginManager();
  const [onAttach, onDetach] = [vi.fn(), vi.fn()];
  const plugin = { onAttach, onDetach, events: { 'click .a': 'open' }, limit: 1 };
  plugins.register('Pager', ['view', 'layout'], plugin);
  plugins.register('Refused', 'view', { limit: 9 });
  const component = {
    plugins: [{ Pager: { limit: 5, events: { 'click .b': 'close' } } }, 'Refused', 'Unknown'],
    disabledPlugins: ['Refused'],
    events: () => ({ 'click .c': 'save' }),
  };
  plugins.attach(component, 'view');
  expect(component).toMatchObject({
    limit: 5,
    events: { 'click .a': 'open', 'click .b': 'close', 'click .c': 'save' },
  });
  expect(onAttach).toHaveBeenCalledWith(component, plugin);
  plugins.detach(component, 'view');
  expect(onDetach.mock.contexts).toEqual([component]);
});
