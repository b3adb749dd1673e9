/** The cloud services whose drives the server can access. */
export const CloudDriveProviders = { GOOGLE: 'google', ONEDRIVE: 'onedrive', DROPBOX: 'dropbox' } as const;

export type CloudDriveProvider = (typeof CloudDriveProviders)[keyof typeof CloudDriveProviders];
export default CloudDriveProviders;
