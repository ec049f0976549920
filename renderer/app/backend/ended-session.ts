/**
 * A session can be ended from elsewhere, for example by a new password. Its token is then refused although it hasn't
 * expired, and the client would only notice once it has, up to an hour later: `check` asks the back end at once.
 */
export function notice_ended_session(send: typeof fetch, check: () => void): typeof fetch {
  let last_refused: string | null = null;
  return async (input, init) => {
    const answer = await send(input, init);
    const bearer = new Headers(init?.headers).get('authorization');
    const is_refused = answer.status === 401 && /\/(rest|functions)\/v1\//.test(String(input));
    if (is_refused && bearer !== last_refused) {
      last_refused = bearer;
      check();
    }
    return answer;
  };
}
