declare module 'virtual:*-version' {
  /** Changes with the code that decides what the app stores. */
  const version: string;
  export default version;
}
