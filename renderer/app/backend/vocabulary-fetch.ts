/*
 * Wraps `fetch` so that a build keeps working with a back end that has renamed identifiers. A call
 * is first matched to a surface and a signed-in caller, then waits for the correspondences, and is
 * rewritten if a rule applies. The maps used for the request travel with the call, so its response
 * is translated back with the same ones. Everything that can fail before sending falls back to the
 * untouched call.
 */
import { abort_error, type CallerHeaders, make_correspondences } from './correspondences.ts';
import { rewrite_json_text, rewrite_request } from './rewrite-request.ts';
import { rewrite_response } from './rewrite-response.ts';
import { has_rules, VOCABULARY_SURFACES, type VocabularyMaps } from './vocabulary-rules.ts';

type Call = { url: string; init?: RequestInit };
type TranslatedCall = Call & { surface: string; maps: VocabularyMaps };

/**
 * The `Response` constructor refuses a body for these, even the empty text that `translate_answer`
 * would pass.
 */
const STATUSES_WITHOUT_BODY = [101, 103, 204, 205, 304];
const JSON_TYPES = ['application/json', 'application/vnd.pgrst.object+json'];

/**
 * The page's fetch. If the back end has renamed identifiers, requests are translated to its names and responses back to
 * this build's. If translation fails, the request is sent unchanged.
 */
export const vocabularyFetch = ({ base_url }: { base_url: string }): typeof fetch => {
  const correspondences = make_correspondences(base_url);
  // There is no `window` outside a page. `expire` is handed over without its object, so it must
  // not depend on `this`.
  if (typeof window !== 'undefined') window.addEventListener('online', correspondences.expire);

  /** Returns undefined when the call is to be sent untouched. */
  async function translate_call({ url, init }: Call): Promise<TranslatedCall | undefined> {
    const surface = surface_of_url(url, base_url);
    if (!surface || !VOCABULARY_SURFACES.has(surface)) return undefined;
    const caller = signed_in_headers(init);
    if (!caller) return undefined;

    // Reached only by signed-in calls to a surface with rules, so other calls never wait here. The
    // signal lets a caller leave while waiting.
    const maps = await correspondences.ensure_vocabulary(caller, init?.signal);
    const method = init?.method ?? 'GET';
    if (!has_rules(surface, 'request', maps) && !has_rules(surface, 'response', maps)) return undefined;
    const body = typeof init?.body === 'string' ? init.body : undefined;
    const rewritten = rewrite_request(surface, method, { url, body }, maps);
    return {
      url: rewritten.url,
      init: rewritten.body === body ? init : { ...init, body: rewritten.body },
      surface,
      maps,
    };
  }

  return async (input, init) => {
    // A `Request` object goes out as it is: the translation works on a URL and a separate `init`.
    if (input instanceof Request) return fetch(input, init);
    // The catch covers the preparation only. Around the `fetch` below, it would send a failed
    // call, perhaps a write, a second time.
    const call = await translate_call({ url: String(input), init }).catch(() => undefined);
    // The catch above also swallows the abort of a caller that left while waiting, so it is raised
    // again here before anything is sent.
    if (init?.signal?.aborted) throw abort_error();
    if (!call) return fetch(input, init);
    const answer = await fetch(call.url, call.init);
    return is_translatable(answer, call) ? translate_answer(answer, call) : answer;
  };
};

/** The table, procedure or function that a back-end URL targets, as named in the rules. */
export function surface_of_url(url: string, base_url: string): string | undefined {
  if (!URL.canParse(base_url) || !URL.canParse(url)) return undefined;
  const [base, target] = [new URL(base_url), new URL(url)];
  // Opaque origins all read 'null' and would pass as equal.
  if (base.origin === 'null' || target.origin !== base.origin) return undefined;
  // URL parsing resolves ".." segments: check the raw text, or one call could pass for another.
  const written_path = url.split(/[?#]/, 1)[0] ?? '';
  // URL parsing also takes `%2e` for a dot and, in web addresses, a backslash for a slash, so both
  // spellings are covered.
  if (/(?:^|[\\/])(?:\.|%2e){1,2}(?:[\\/]|$)/i.test(written_path)) return undefined;

  // '/base/' becomes '/base' and '/' becomes ''. The slash required next keeps '/base2/…' from
  // passing as '/base'.
  const root = base.pathname.replace(/(?<!\/)\/+$/, '');
  if (!target.pathname.startsWith(`${root}/`)) return undefined;
  const [, service, rest = ''] = /^\/(rest|functions)\/v1\/(.+)$/.exec(target.pathname.slice(root.length)) ?? [];
  // A function keeps its whole path, as in `fn:entites/creer`, whereas a table is named by its
  // first segment only.
  if (service === 'functions') return `fn:${rest}`;
  if (service !== 'rest') return undefined;
  const name = rest.startsWith('rpc/') ? rest.slice('rpc/'.length) : rest.split('/', 1)[0];
  if (!name) return undefined;
  return rest.startsWith('rpc/') ? `rpc:${name}` : `rest:${name}`;
}

/** Returns undefined while nobody is signed in: the bearer is then the public key. */
function signed_in_headers(init: RequestInit | undefined): CallerHeaders | undefined {
  // `Headers` accepts every shape that `init.headers` may have and finds names in any letter case.
  const headers = new Headers(init?.headers);
  const [bearer, apikey] = [headers.get('authorization'), headers.get('apikey')];
  if (!bearer || bearer === `Bearer ${apikey}`) return undefined;
  return { Authorization: bearer, ...(apikey && { apikey }) };
}

function is_translatable(answer: Response, { init, surface, maps }: TranslatedCall): boolean {
  // Drops parameters: 'application/json; charset=utf-8' is compared as 'application/json'.
  const media_type = (answer.headers.get('content-type') ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? '';
  return (
    has_rules(surface, 'response', maps) &&
    !STATUSES_WITHOUT_BODY.includes(answer.status) &&
    init?.method?.toUpperCase() !== 'HEAD' &&
    JSON_TYPES.includes(media_type)
  );
}

async function translate_answer(answer: Response, { surface, maps }: TranslatedCall): Promise<Response> {
  const text = await answer.text();
  const headers = new Headers(answer.headers);
  // The length was that of the text before translation.
  headers.delete('content-length');
  return new Response(
    rewrite_json_text(text, (value) => rewrite_response(surface, value, maps)),
    { status: answer.status, statusText: answer.statusText, headers },
  );
}
