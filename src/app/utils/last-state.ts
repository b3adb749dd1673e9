import { app } from '../../framework/app';
import { versionCompare } from '../../framework/utils';

/** From this version on, the server keeps the state of each platform apart. */
const VERSION_WITH_PLATFORMS = '11_20';

/** State keys with what is kept under them. Without values, the server answers with what it has. */
export interface StateValues {
  values: Record<string, unknown> | null;
}

interface StateRequest {
  platform?: string;
  data?: StateValues;
}

/** How the user left reports and lists, kept by the server so that every device shows them alike. */
export const lastState = {
  fetch({ platform = 'mobile', data }: StateRequest = {}): Promise<unknown> {
    if (!isKeptApart(platform)) return send(platform, data);
    return app.data.syncAsync({ loader: { method: 'read', url: getUrl(platform) } });
  },

  save({ platform = 'mobile' }: StateRequest, data?: StateValues): Promise<unknown> {
    return send(platform, data);
  },
};

/** The user is told of it as of a load: they have saved nothing themselves. */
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
