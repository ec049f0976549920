import { errors, jwtVerify, SignJWT } from 'jose';
import { read_marks } from '#contract/kit/request-marks.ts';
import type { Secrets } from '../database/secrets.ts';
import type { Member } from '../database/transaction.ts';

export const ACCESS_TOKEN_SECONDS = 3600;
const AUDIENCE = 'authenticated';

export type AccessProblem = 'missing' | 'malformed' | 'expired';
export type Access = { member: Member } | { problem: AccessProblem };

/** Signs an access token. Firm and role are read again at each request: the token only carries them for the page. */
export function make_access_token(
  secrets: Secrets,
  person: { user_id: string; session_id: string; email: string; app_metadata: Record<string, unknown> },
  expires_at: number,
): Promise<string> {
  const { user_id, session_id, email, app_metadata } = person;
  return new SignJWT({ session_id, email, role: AUDIENCE, app_metadata })
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setSubject(user_id)
    .setAudience(AUDIENCE)
    .setIssuedAt()
    .setExpirationTime(expires_at)
    .sign(secrets.key_for('access-tokens'));
}

type Known = { member: Member; expires_at: number };

/** Size of the cache of verified tokens: the same token comes with every request for an hour. */
const TOKENS_KEPT = 1000;

export type AccessReader = (headers: Headers) => Promise<Access>;

/** Identifies the caller. Without a signed-in user, the client sends its public key in place of a token. */
export function make_access_reader(secrets: Secrets): AccessReader {
  const checked = new Map<string, Known>();

  async function check(token: string): Promise<Access> {
    try {
      const { payload } = await jwtVerify(token, secrets.key_for('access-tokens'), {
        algorithms: ['HS256'],
        audience: AUDIENCE,
        requiredClaims: ['sub', 'session_id', 'exp'],
      });
      const session_id = String(payload['session_id']);
      const member: Member = { user_id: payload.sub ?? '', session_id, channel: 'app', credential: null };
      if (checked.size >= TOKENS_KEPT) checked.clear();
      checked.set(token, { member, expires_at: (payload.exp ?? 0) * 1000 });
      return { member };
    } catch (error) {
      return { problem: error instanceof errors.JWTExpired ? 'expired' : 'malformed' };
    }
  }

  async function read(headers: Headers): Promise<Access> {
    const [scheme, token] = (headers.get('authorization') ?? '').split(' ');
    const is_missing = scheme?.toLowerCase() !== 'bearer' || !token || token === headers.get('apikey');
    if (is_missing) return { problem: 'missing' };
    const known = checked.get(token);
    if (!known) return check(token);
    return known.expires_at > Date.now() ? { member: known.member } : { problem: 'expired' };
  }

  return async (headers) => {
    const access = await read(headers);
    const { page } = read_marks(headers);
    return 'member' in access && page ? { member: { ...access.member, page } } : access;
  };
}
