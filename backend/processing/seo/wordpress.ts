import { z } from 'zod';
import type { SiteCheckVerdict } from '#contract/seo/sites.ts';
import type { Secrets } from '../../database/secrets.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { OutgoingError, outgoing_fetch, ResponseTooLarge } from '../../http/outgoing-guard.ts';
import { Refusal, refuse } from '../../http/refusals.ts';
import { require_site } from './sites.ts';

export type WordPressAccess = { url: string; username: string; password: string };
/** With the site, and the password as it is stored there. */
export type SiteAccess = WordPressAccess & { site_id: string; sealed: string };

type FaultSpec = { verdict: SiteCheckVerdict; is_temporary?: boolean; sentence: string };

const FAULTS = {
  blocked: {
    verdict: 'blocked',
    sentence: 'L’adresse de ce site mène à un réseau privé : zelu ne contacte que des sites publics.',
  },
  no_answer: {
    verdict: 'unreachable',
    is_temporary: true,
    sentence: 'Le site est injoignable ou n’a pas répondu à temps. Réessayez dans quelques minutes.',
  },
  server_error: {
    verdict: 'unreachable',
    is_temporary: true,
    sentence: 'Le site est en panne ou surchargé. Réessayez dans quelques minutes.',
  },
  redirect: {
    verdict: 'unreachable',
    sentence:
      'Le site redirige vers une autre adresse. Connectez-le avec son adresse définitive, par exemple avec ou sans « www ».',
  },
  not_wordpress: {
    verdict: 'unreachable',
    sentence:
      'Le site a répondu par une page web au lieu de l’API de WordPress. Vérifiez son adresse, et qu’aucune extension ne bloque l’API REST.',
  },
  too_large: { verdict: 'unreachable', sentence: 'La réponse du site est trop volumineuse pour être lue.' },
  wrong_password: {
    verdict: 'invalid_credentials',
    sentence:
      'WordPress refuse l’identifiant ou le mot de passe d’application. Un administrateur peut les corriger dans la fiche du site.',
  },
  no_right: {
    verdict: 'invalid_credentials',
    sentence:
      'Cet utilisateur WordPress n’a pas le droit d’écrire ou de publier cet article. Donnez-lui le rôle d’auteur ou d’éditeur.',
  },
  missing_post: { verdict: 'unreachable', sentence: 'Cet article n’existe plus dans WordPress.' },
  past_last_page: {
    verdict: 'unreachable',
    is_temporary: true,
    sentence: 'Les articles du site ont changé pendant leur lecture. Réessayez dans quelques minutes.',
  },
  rejected: { verdict: 'unreachable', sentence: 'WordPress a rejeté la demande sans rien enregistrer.' },
} satisfies Record<string, FaultSpec>;

export type WordPressFault = keyof typeof FAULTS;

/** Its message is ours: nothing that the site wrote is shown to the user. */
export class WordPressError extends Refusal {
  readonly fault: WordPressFault;
  readonly verdict: SiteCheckVerdict;
  readonly is_temporary: boolean;
  constructor(fault: WordPressFault) {
    const { verdict, is_temporary = false, sentence }: FaultSpec = FAULTS[fault];
    super(is_temporary ? 'provider_unavailable' : 'refus_metier', sentence, { reason: fault });
    this.fault = fault;
    this.verdict = verdict;
    this.is_temporary = is_temporary;
  }
}

/** Refuses while the module is switched off. */
export async function require_module(tx: FirmTransaction) {
  if (await tx.row("select from company_settings where modules ->> 'seo' = 'false'"))
    throw refuse('refus_metier', 'Aucun site n’est contacté tant que le module SEO est désactivé.');
}

/** Returns undefined for a site without a WordPress account. Refuses while the module is switched off. */
export async function wordpress_access(tx: FirmTransaction, secrets: Secrets, site_id: string) {
  const { url, wp_username: username } = await require_site(tx, site_id);
  await require_module(tx);
  const { sealed } = await tx.one<{ sealed: string | null }>(
    'select wp_password_chiffre as sealed from seo_sites where id = $1',
    [site_id],
  );
  if (!username || !sealed) return undefined;
  return { url, username, password: secrets.decrypt(sealed, site_id), site_id, sealed } satisfies SiteAccess;
}

export const no_wordpress_access = (before: string) =>
  refuse(
    'refus_metier',
    `Ce site n’a pas d’accès WordPress. Ajoutez un identifiant et un mot de passe d’application avant ${before}.`,
  );

type WordPressRequest<T> = {
  /** Below `/wp/v2`: "/posts". */
  route: string;
  query?: Record<string, string | number>;
  /** With a body the request is a POST. */
  body?: object;
  response: z.ZodType<T>;
  signal?: AbortSignal;
};

/** Calls the REST API of a site. Throws a `WordPressError`. `pages` is the number of pages of a list. */
export async function call_wordpress<T>(access: WordPressAccess, request: WordPressRequest<T>) {
  const { status, headers, text } = await send(access, request);
  const json = parse_json(text);
  if (status >= 300) throw new WordPressError(fault_of(status, json));
  const parsed = request.response.safeParse(json);
  if (!parsed.success) throw new WordPressError('not_wordpress');
  return { value: parsed.data, pages: Number(headers.get('x-wp-totalpages')) || undefined };
}

async function send(access: WordPressAccess, { route, query = {}, body, signal }: WordPressRequest<unknown>) {
  // `/wp-json/` exists only with pretty permalinks; `rest_route` always does.
  const address = new URL(`${access.url}/`);
  for (const [name, value] of Object.entries({ rest_route: `/wp/v2${route}`, ...query })) {
    address.searchParams.set(name, String(value));
  }
  const headers = {
    authorization: `Basic ${Buffer.from(`${access.username}:${access.password}`).toString('base64')}`,
    accept: 'application/json',
    'user-agent': 'zelu',
    ...(body && { 'content-type': 'application/json' }),
  };
  try {
    const method = body ? 'POST' : 'GET';
    const response = await outgoing_fetch(address.href, { method, headers, body: JSON.stringify(body), signal });
    return { status: response.status, headers: response.headers, text: await response.text() };
  } catch (error) {
    signal?.throwIfAborted();
    if (error instanceof ResponseTooLarge) throw new WordPressError('too_large');
    throw new WordPressError(error instanceof OutgoingError && error.kind === 'blocked' ? 'blocked' : 'no_answer');
  }
}

function parse_json(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const ErrorBody = z.object({ code: z.string() });

function fault_of(status: number, json: unknown): WordPressFault {
  if (status < 400) return 'redirect';
  if (status >= 500 || status === 429 || status === 408) return 'server_error';
  const code = ErrorBody.safeParse(json).data?.code;
  if (code === undefined || code === 'rest_no_route') return 'not_wordpress';
  if (code === 'rest_post_invalid_id') return 'missing_post';
  if (code === 'rest_post_invalid_page_number') return 'past_last_page';
  if (status === 401) return 'wrong_password';
  return status === 403 ? 'no_right' : 'rejected';
}

const Account = z.object({ capabilities: z.record(z.string(), z.unknown()) });

/**
 * Throws unless the account signs in and has the capability. Public lists answer 200 to a wrong password too, so only
 * this request tells.
 */
export async function check_account(access: WordPressAccess, capability: 'read' | 'edit_posts' | 'publish_posts') {
  const query = { context: 'edit', _fields: 'capabilities' };
  const { value } = await call_wordpress(access, { route: '/users/me', query, response: Account });
  if (!value.capabilities[capability]) throw new WordPressError('no_right');
}

type Transact = (work: (tx: FirmTransaction) => Promise<unknown>) => Promise<unknown>;

/** Like `check_account`, and notes on the site whether WordPress accepts the account. */
export async function check_site_account(
  transact: Transact,
  access: SiteAccess,
  capability: Parameters<typeof check_account>[1],
): Promise<void> {
  // Nothing is learnt from a site that doesn't answer, nor from an author who may only write drafts.
  const tells = ({ verdict, fault }: WordPressError) =>
    verdict === 'invalid_credentials' && !(fault === 'no_right' && capability === 'publish_posts');
  const note = (is_refused: boolean) =>
    // The password may have been replaced in the meantime.
    transact((tx) =>
      tx.run(
        'update seo_sites set wp_refused = $3 where id = $1 and wp_password_chiffre = $2 and wp_refused is distinct from $3',
        [access.site_id, access.sealed, is_refused],
      ),
    );
  try {
    await check_account(access, capability);
  } catch (error) {
    if (error instanceof WordPressError && tells(error)) await note(true);
    throw error;
  }
  await note(false);
}

/** A time that WordPress gives in UTC, without saying so. Parsed into an ISO timestamp. */
export const UTC_TIME = z
  .string()
  // The database has no year 0.
  .regex(/^(?!0000)\d{4}-/)
  .transform((time) => new Date(`${time}Z`))
  .pipe(z.date())
  .transform((date) => date.toISOString());

/** The address of a post, or null for one that a click must not follow. */
export const POST_LINK = z
  .string()
  .max(2000)
  .regex(/^https?:\/\/[^\s\0\p{Cs}]+$/iu)
  .nullable()
  .catch(null);
