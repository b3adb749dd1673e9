import { partition } from 'lodash-es';
import type { PerModule } from '../../app/config/per-module';
import { supportsFavorite, supportsFollowing, supportsMyItems } from '../../app/utils/modules';
import { app } from '../../framework/app';
import { getOfflineModules } from '../offline-modules';
import { getModuleLimit } from '../storage/sql-storage-space';
import {
  type Bucket,
  type BucketName,
  type DownloadState,
  hasFailed,
  type ModuleOrder,
} from './download-state';

/** Modules may exceed their limit by this factor before they are cleaned up. */
const OVERFLOW = 1.1;

/** Creating an order takes long, so do it only for the modules that are wanted. */
export function createBucket(name: BucketName, isWanted = (_module: string) => true): Bucket {
  const { initial, complete } = app.config.offline.bulkLoad;
  const modules = name === 'initial' ? initial.modules : getOfflineModules();
  const { pageSize, numPages } = name === 'initial' ? initial : complete;
  return {
    name,
    modules: modules
      .filter((module) => app.metadata.getModule(module) && app.acl.hasAccess('list', module))
      .filter(isWanted)
      .map((module) => createOrder(module, pageSize, numPages)),
  };
}

function createOrder(name: string, pageSize: number, numPages: PerModule): ModuleOrder {
  const pages = numPages.modules[name] ?? numPages.default;
  return { name, limit: pages * pageSize, pageSize, filter: createOwnFilter(name) };
}

/**
 * Selects the records that concern the user. Undefined if the module's records can't be assigned, followed or marked.
 */
function createOwnFilter(module: string): object[] | undefined {
  const record = app.data.createBean(module);
  const conditions = [
    supportsFollowing(record) && { $following: '_this' },
    supportsFavorite(record) && { $favorite: '_this' },
    supportsMyItems(module) && { $owner: '_this' },
  ].filter(Boolean);
  return conditions.length ? [{ $or: conditions }] : undefined;
}

/** The records that the device still has room for. Modules that failed in the last download come first. */
export function createCompleteBucket(count: Record<string, number>, status: DownloadState['status']): Bucket {
  const { name, modules } = createBucket('complete');
  return {
    name,
    modules: partition(modules, (order) => hasFailed(status[order.name]))
      .flat()
      .flatMap((order) => {
        const room = Math.round(getModuleLimit(order.name) * OVERFLOW) - (count[order.name] ?? Infinity);
        return room > 0 ? [{ ...order, limit: Math.min(order.limit, room) }] : [];
      }),
  };
}
