import { beforeEach, expect, test, vi } from 'vitest';
import { createConfig } from '../app/config/config';
import { app } from '../framework/app';
import { Bean } from '../framework/records/bean';
import { PluginManager } from '../framework/records/plugin-manager';
import { NativeDeviceServices } from './native-device-services';

const phone = new NativeDeviceServices();
const showActionSheet = vi.fn();
let calls: unknown[][];

/** The phone's answers, by service and action. */
let answers: Record<string, unknown>;

beforeEach(() => {
  calls = [];
  answers = {};
  showActionSheet.mockReset();
  window.nativeBridge = {
    exec(success, _failure, service, action, args) {
      calls.push([service, action, args]);
      success(answers[`${service}.${action}`]);
    },
  };
  Object.assign(app, {
    config: createConfig({ siteUrl: '/crm/' }),
    platform: { ios: true },
    lang: { get: (key: string) => key, getModuleName: () => 'Account' },
    alert: { show: vi.fn() },
    dialogs: { showActionSheet },
    logger: { error() {} },
    plugins: new PluginManager(),
    user: { getPreference: () => undefined },
    metadata: { getModule: () => undefined },
    telephony: { callPhone: (number: string) => phone._callPhone(number) },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
  });
});

test.each<[name: string, act: () => unknown, call: unknown[]]>([
  [
    'a link with nothing but what the sheet takes',
    () => phone.shareUrl('https://a.example', Object.assign({ subject: 'A' }, { name: 'B' })),
    [
      'ShareSheet',
      'showShareSheet',
      [{ url: 'https://a.example', body: undefined, subject: 'A', shareLabel: 'LBL_RECORD_SHARE_BUTTON' }],
    ],
  ],
  ['a message without a recipient', () => phone.sendSms(''), ['SMSComposer', 'showSMSComposer', [{}]]],
  [
    'a message to several numbers in one text',
    () => phone.sendSms('\u202a1;2\u202c', 'Hi'),
    ['SMSComposer', 'showSMSComposer', [{ toRecipients: '1;2', body: 'Hi' }]],
  ],
  [
    'a mail',
    () => phone.sendEmail(['a@a.example', 'b@b.example'], { subject: 'Hi' }),
    ['EmailComposer', 'show', ['Hi', '', 'a@a.example,b@b.example', '', '', true, undefined]],
  ],
  [
    'an address without a scheme',
    () => phone.openUrl('a.example'),
    ['BrowseURL', 'browse', ['http://a.example']],
  ],
  [
    'an address that would run script',
    () => phone.openUrl('javascript:alert(1)'),
    ['BrowseURL', 'browse', ['http://javascript:alert(1)']],
  ],
  [
    "the app's settings",
    () => phone.openSystemSettings(),
    ['CanOpenApplication', 'openApp', ['AppSettings']],
  ],
  [
    'the settings for the names of callers',
    () => phone.openSystemSettings({ application: 'CallerId' }),
    ['CallerId', 'openSettings', undefined],
  ],
  [
    'the opened file',
    () => phone.getImportedFileInfo(() => {}),
    ['FileViewerPlugin', 'getImportedFileInfo', []],
  ],
  ['every cached file', () => phone.removeCachedDoc(), ['FileViewerPlugin', 'deleteAll', []]],
  [
    'one cached file',
    () => phone.removeCachedDoc([{ filename: 'a.pdf' }]),
    ['FileViewerPlugin', 'deleteFile', [{ filename: 'a.pdf' }]],
  ],
  [
    'a barcode',
    () => phone.encodeBarcode('text', 'A', vi.fn(), vi.fn()),
    ['BarcodeScanner', 'encode', ['TEXT_TYPE', 'A']],
  ],
  [
    'an envelope without its app',
    () => phone.sendToDocuSign('https://sign.example/?DocuEnvelope=7'),
    ['BrowseURL', 'browse', ['https://sign.example/?DocuEnvelope=7']],
  ],
])('asks the phone for %s', async (_name, act, call) => {
  await act();
  expect(calls.at(-1)).toEqual(call);
});

test('an envelope opens in its app', async () => {
  answers['CanOpenApplication.checkURL'] = true;
  await phone.sendToDocuSign('https://sign.example/?DocuEnvelope=7');
  expect(calls.at(-1)).toEqual(['BrowseURL', 'browse', ['docusignit://DraftResume/envelope/7']]);
  await phone.sendToDocuSign('https://sign.example/');
  expect(calls).toHaveLength(2);
});

test('the user chooses among the numbers of a record', async () => {
  showActionSheet.mockResolvedValue(2);
  await phone.callPhone([{ Mobile: '1' }, { Office: '2, 3' }]);
  expect(showActionSheet.mock.calls[0]?.[0]).toEqual(['Mobile - 1', 'Office - 2', 'Office - 3']);
  expect(calls).toEqual([['PhoneDialer', 'call', ['3']]]);

  // Without the marks, this number would read backwards. They aren't dialled.
  showActionSheet.mockResolvedValue(0);
  await phone.callPhone([{ נייד: '\u200e+972 1' }, { Office: '2' }]);
  expect(showActionSheet.mock.calls[1]?.[0]).toEqual(['נייד - \u2068\u200e+972 1\u2069', 'Office - 2']);
  expect(calls.pop()).toEqual(['PhoneDialer', 'call', ['+972 1']]);

  showActionSheet.mockResolvedValue(undefined);
  await phone.callPhone('1;2');
  expect(calls).toHaveLength(1);
});

test('a record is shared with its absolute address', () => {
  const record = new Bean({ id: '7', name: 'R&D' });
  record.module = 'Accounts';
  phone.shareRecord(record);
  expect(calls[0]?.[2]).toMatchObject([{ url: `${location.origin}/crm/#Accounts/7` }]);
});
