import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';

export type SortField = 'name' | 'modifiedTime';

/** In what the drives of the services differ. */
export interface ProviderRules {
  sortFields: SortField[];
  /** Files that others share can be sorted too. */
  isSharedSortable: boolean;
  /** The server says where a record's folder lies by names alone: each folder is looked up in the one before it. */
  findsFoldersByName: boolean;
  /** Files have pages of their own. Others get an address when they are shared. */
  hasLinks: boolean;
  /** What the user is told when a file can't be opened. */
  noLinkLabel: string;
  /** What the user is told after a new folder. */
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

/** The drive that the settings of a dashlet name. */
export function toProvider(value: unknown): CloudDriveProvider {
  return value === 'onedrive' || value === 'dropbox' ? value : 'google';
}
