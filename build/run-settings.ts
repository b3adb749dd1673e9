import type { SampleServerOptions } from '../server/index.ts';
import type { AppConfig } from '../src/framework/app.ts';

/** Settings for running the app and its sample server on this machine. */
export interface RunSettings {
  /** The port to listen on; a free one by default. */
  port?: number;
  /** "e2e", "debug" and "qa" turn on aids for testing. */
  scheme?: AppConfig['scheme'];
  /** No server is set yet: the user has to enter one. */
  isFirstLaunch?: boolean;
  /** The address for crash reports. */
  crashAddress?: string;
  /** Hides the tutorial that explains the controls, and the question about the first download. */
  isWithoutTutorial?: boolean;
  server?: SampleServerOptions;
}

/**
 * Reads the settings from the environment:
 *
 *     PORT=8080              port to listen on
 *     LARGE=1                thousands of records
 *     SERVER_VERSION=12.0    version that the sample server reports
 *     TOKEN_LIFE=60          seconds until an access token expires
 *     FIRST_LAUNCH=1         no server is set yet
 *     IDENTITY=1             users sign in at an identity service
 *     SSO=1                  users sign in on a page of the server
 *     FORECASTS=0            forecasts are not set up
 *     OFFLINE=0              no records are kept on the device
 *     CRASHES=1              the app reports crashes to the sample server, which lists them at /_sample/crashes
 *     TUTORIAL=0             the tutorial is hidden, and nobody is asked about the first download
 *     SCHEME=e2e             build scheme
 */
export function readRunSettings(env: NodeJS.ProcessEnv = process.env): RunSettings {
  // The addresses of some services contain the port, so choose it first.
  const [hasCrashes, hasIdentity] = [isOn(env.CRASHES), isOn(env.IDENTITY)];
  const port = toNumber(env.PORT) ?? (hasCrashes || hasIdentity ? USUAL_PORT : undefined);
  return {
    port,
    crashAddress: hasCrashes ? `http://key@localhost:${port}/_sample/1` : undefined,
    // A scheme that the app doesn't know has no effect.
    scheme: env.SCHEME as AppConfig['scheme'] | undefined,
    isFirstLaunch: isOn(env.FIRST_LAUNCH),
    isWithoutTutorial: env.TUTORIAL === '0',
    server: {
      large: isOn(env.LARGE),
      serverVersion: env.SERVER_VERSION,
      signIn: hasIdentity ? 'identity' : isOn(env.SSO) ? 'page' : 'password',
      offline: env.OFFLINE !== '0',
      withoutForecasts: env.FORECASTS === '0',
      accessTokenLife: toNumber(env.TOKEN_LIFE),
    },
  };
}

const USUAL_PORT = 5173;

/** For settings that are off by default. */
const isOn = (text?: string) => Boolean(text) && text !== '0';

const toNumber = (text?: string) => (text ? Number(text) : undefined);
