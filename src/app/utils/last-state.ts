import { app } from '../../framework/app';
import { versionCompare } from '../../framework/utils';

/** From this version on, the server stores a separate state for each platform. */
const VERSION_WITH_PLATFORMS = '11_20';

/** State keys and their values. With null, the server returns the stored values. */
export interface StateValues {
  values: Record<string, unknown> | null;
}

interface StateRequest {
  platform?: string;
  data?: StateValues;
}

/** The state in which the user left reports and lists. Stored on the server, so that it is the same on every device. */
export const lastState = {
  fetch({ platform = 'mobile', data }: StateRequest = {}): Promise<unknown> {
    if (!isKeptApart(platform)) return send(platform, data);
    return app.data.syncAsync({ loader: { method: 'read', url: getUrl(platform) } });
  },

  save({ platform = 'mobile' }: StateRequest, data?: StateValues): Promise<unknown> {
    return send(platform, data);
  },
};

/** Shows the alerts of a load, because the user hasn't saved anything themselves. */
function send(platform: string, data: StateValues = { values: null }): Promise<unknown> {
  return app.data.syncAsync({
    loader: { method: 'update', url: getUrl(platform), data },
    alerts: { method: 'read' },
  });
}

function getUrl(platform: string): string {
  return app.api.buildURL('me', isKeptApart(platform) ? `last_states/${platform}` : 'last_states');
}

function isKeptApart(platform: string): boolean {
  const version = app.loginManager.getRestVersion();
  return platform !== 'mobile' && versionCompare(version, VERSION_WITH_PLATFORMS, '>=');
}
