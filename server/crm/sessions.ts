import { randomBytes } from 'node:crypto';
import { ApiError } from '../http/api-error.ts';

export interface TokenLives {
  /** Seconds until an access token expires. */
  accessTokenLife: number;
  /** Seconds until a refresh token expires. */
  refreshTokenLife: number;
}

type TokenKind = 'access' | 'refresh' | 'download';

interface Token {
  kind: TokenKind;
  /** Identifies the session: all tokens from one sign-in share it. */
  session: string;
  userId: string;
  expires: number;
}

/** The signed-in users, by token. */
export class Sessions {
  readonly #lives: TokenLives;
  readonly #tokens = new Map<string, Token>();

  constructor(lives: TokenLives) {
    this.#lives = lives;
  }

  /** Signs a user in and returns the tokens of the new session. */
  open(userId: string) {
    return this.#grant(userId, randomToken());
  }

  /** Returns new tokens for a refresh token. The old one stays valid, because the answer may get lost. */
  refresh(refreshToken: string) {
    const { userId, session } = this.#find(refreshToken, ['refresh']);
    return this.#grant(userId, session);
  }

  /** Accepts an access token that another service has issued for the user. */
  accept(token: string, userId: string, seconds: number): void {
    this.#tokens.set(token, { kind: 'access', session: token, userId, expires: Date.now() + seconds * 1000 });
  }

  /** The user of an access token or, for addresses of files, of a download token. */
  userOf(token: string, mayDownload: boolean): string {
    return this.#find(token, mayDownload ? ['access', 'download'] : ['access']).userId;
  }

  /** Ends the session of a token, with all its tokens. */
  close(token: string): void {
    const session = this.#tokens.get(token)?.session;
    for (const [text, other] of this.#tokens) if (other.session === session) this.#tokens.delete(text);
  }

  #find(text: string, kinds: TokenKind[]): Token {
    const token = this.#tokens.get(text);
    if (token && kinds.includes(token.kind) && token.expires > Date.now()) return token;
    throw new ApiError('invalid_grant', 'The token is not valid or has expired');
  }

  #grant(userId: string, session: string) {
    const { accessTokenLife, refreshTokenLife } = this.#lives;
    const issue = (kind: TokenKind, life: number) => {
      const text = randomToken();
      this.#tokens.set(text, { kind, session, userId, expires: Date.now() + life * 1000 });
      return text;
    };
    return {
      access_token: issue('access', accessTokenLife),
      expires_in: accessTokenLife,
      token_type: 'bearer',
      refresh_token: issue('refresh', refreshTokenLife),
      refresh_expires_in: refreshTokenLife,
      download_token: issue('download', accessTokenLife),
    };
  }
}

function randomToken(): string {
  return randomBytes(24).toString('hex');
}
