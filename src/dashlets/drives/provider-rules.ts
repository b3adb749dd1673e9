import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';

export type SortField = 'name' | 'modifiedTime';

/** The differences between the drive services. */
export interface ProviderRules {
  sortFields: SortField[];
  /** Shared files can be sorted too. */
  isSharedSortable: boolean;
  /**
   * The server returns a record's folder only as a path of names, so the app looks up each folder inside the previous
   * one.
   */
  findsFoldersByName: boolean;
  /** Files have their own web pages. On other services, a file gets a URL when it is shared. */
  hasLinks: boolean;
  /** The message when a file can't be opened. */
  noLinkLabel: string;
  /** The message after a folder was created. */
  delayLabel?: string;
}

export const providerRules: Record<CloudDriveProvider, ProviderRules> = {
  google: {
    sortFields: ['name', 'modifiedTime'],
    isSharedSortable: true,
    findsFoldersByName: true,
    hasLinks: true,
    noLinkLabel: 'LBL_FILE_NOT_AVAILABLE',
  },
  onedrive: {
    sortFields: ['name'],
    isSharedSortable: false,
    findsFoldersByName: true,
    hasLinks: true,
    noLinkLabel: 'LBL_FILE_NOT_AVAILABLE',
    delayLabel: 'LBL_MICROSOFT_DELAY',
  },
  dropbox: {
    sortFields: ['name', 'modifiedTime'],
    isSharedSortable: true,
    findsFoldersByName: false,
    hasLinks: false,
    noLinkLabel: 'LBL_DROPBOX_FILE_NOT_AVAILABLE',
  },
};

/** Returns the drive service from a dashlet's settings. */
export function toProvider(value: unknown): CloudDriveProvider {
  return value === 'onedrive' || value === 'dropbox' ? value : 'google';
}
