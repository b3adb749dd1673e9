import { expect, test } from 'vitest';
import { app } from '../framework/app';
import { versionInfo } from './version-info';

test.each([
  ['61.0.736-1.4.2-2', ['61.0', '736', '1.4.2', '2']],
  ['61.0.736-1.4-rc1-2', ['61.0', '736', '1.4-rc1', '2']],
  ['61.0.736-2', ['61.0', '736', '', '2']],
  ['', ['', '', '', '']],
])('tells extensions the parts of the SDK version "%s"', (sdkVersion, parts) => {
  Object.assign(app, { config: { sdkVersion } });
  const { getTarvoVersion, getTarvoBuild, getToolsVersion, getApiLevel } = versionInfo;
  expect([getTarvoVersion(), getTarvoBuild(), getToolsVersion(), getApiLevel()]).toEqual(parts);
});
