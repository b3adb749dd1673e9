/**
 * The oldest phones that the app supports, by the version of iOS and of Android's web view. The build translates scripts
 * and styles for them. It can't replace functions: `lib` in tsconfig.json refuses newer ones of the language, and
 * tests/old-phones.test.ts goes without those of the browser. If you change a version, also change the conditions in
 * index.html and the text in docs/on-a-phone.md.
 */
export const oldestPhones = { ios: '16.4', webView: '108' };
