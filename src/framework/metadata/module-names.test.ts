import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { getModuleNames, type ModuleNamesOptions } from './module-names';

const info = {
  Accounts: { visible: true, display_tab: true },
  Bugs: { visible: true, display_tab: true },
  Calls: { visible: true, display_tab: false },
  Teams: { visible: false, display_tab: false },
  Users: { visible: true, display_tab: true },
};

const logger = { warn: vi.fn() };

beforeEach(() => {
  Object.assign(app, {
    logger,
    user: { get: () => ['Home', 'Users', 'Accounts', 'Calls'] },
    acl: { hasAccess: (_action: string, module: string) => module !== 'Accounts' },
  });
});

// In the last case Bugs stays although its display_tab is true: "!display_tab" excludes the result
// for display_tab, which holds only the user's own modules, here Users and Accounts.
test.each<[ModuleNamesOptions, string[]]>([
  [{}, ['Home', 'Users', 'Accounts', 'Calls', 'Bugs', 'Teams']],
  [{ filter: 'visible' }, ['Accounts', 'Bugs', 'Calls', 'Users']],
  [{ filter: ['visible', 'display_tab'] }, ['Users', 'Accounts']],
  [{ filter: ['visible', 'display_tab'], access: 'list' }, ['Users']],
  [{ filter: '!visible' }, ['Teams']],
  [{ filter: ['visible', '!display_tab'] }, ['Bugs', 'Calls']],
])('finds the modules for %o', (options, names) => {
  expect(getModuleNames(info, options)).toEqual(names);
});

test('returns the modules of the user before the server has described any', () => {
  expect(getModuleNames(undefined, { access: 'list' })).toEqual(['Home', 'Users', 'Calls']);
});

test('ignores unknown filters', () => {
  // An unknown filter yields no condition, so all six names of the unfiltered case come back.
  expect(getModuleNames(info, { filter: 'hidden' as 'visible' })).toHaveLength(6);
  expect(logger.warn).toHaveBeenCalledWith("Can't filter getModuleNames by hidden");
});
