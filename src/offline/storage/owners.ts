/** Records that are only useful with another record, by module, and the module of that record. */
export const OWNERS: Record<string, string> = {
  EmailParticipants: 'Emails',
  ProductBundles: 'Quotes',
  Products: 'ProductBundles',
  ProductBundleNotes: 'ProductBundles',
};
