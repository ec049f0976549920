import { Refusal, type RefusalCode } from '../http/refusals.ts';

export const KEY_GONE =
  'Le fournisseur choisi pour ce traitement n’a plus de clé. Réinitialisez le choix ou ajoutez une clé.';

type Failure = { code: RefusalCode; is_transient: boolean; sentence: string };

/** `is_transient`: the same call may succeed a little later. */
const FAILURES = {
  no_key: {
    code: 'provider_unavailable',
    is_transient: false,
    sentence: KEY_GONE,
  },
  blocked: {
    code: 'provider_blocked',
    is_transient: false,
    sentence: 'L’adresse de ce fournisseur mène à un réseau privé : elle n’est pas appelée.',
  },
  unreachable: {
    code: 'provider_unavailable',
    is_transient: true,
    sentence: 'Le fournisseur ne répond pas. Réessayez dans un instant.',
  },
  slow: {
    code: 'provider_unavailable',
    is_transient: true,
    sentence: 'Le fournisseur a mis trop de temps à répondre. Réessayez dans un instant.',
  },
  cut_off: {
    code: 'provider_unavailable',
    is_transient: true,
    sentence: 'La réponse du fournisseur s’est interrompue. Réessayez dans un instant.',
  },
  busy: {
    code: 'provider_unavailable',
    is_transient: true,
    sentence: 'Le fournisseur est surchargé ou limite les demandes. Réessayez dans un instant.',
  },
  over_quota: {
    code: 'provider_unavailable',
    is_transient: false,
    sentence: 'Le crédit ou le quota de ce fournisseur est épuisé. Un administrateur doit le renouveler auprès de lui.',
  },
  key_refused: {
    code: 'refus_metier',
    is_transient: false,
    sentence: 'Le fournisseur a refusé la clé. Un administrateur la vérifie dans Paramètres › Fournisseurs.',
  },
  request_refused: {
    code: 'refus_metier',
    is_transient: false,
    sentence: 'Le fournisseur n’a pas accepté la demande.',
  },
  nonsense: {
    code: 'refus_metier',
    is_transient: false,
    sentence: 'La réponse du fournisseur est inexploitable.',
  },
} as const satisfies Record<string, Failure>;

export type ProviderFailure = keyof typeof FAILURES;

/** Failures that last until an administrator does something about them. */
const REASONS: Partial<Record<ProviderFailure, string>> = {
  over_quota: 'PROVIDER_QUOTA_EXHAUSTED',
  no_key: 'PROVIDER_KEY_REFUSED',
  key_refused: 'PROVIDER_KEY_REFUSED',
  request_refused: 'PROVIDER_REQUEST_REFUSED',
};

/** A failed call to an AI provider. It is a refusal, so an operation can let it through to its caller. */
export class ProviderError extends Refusal {
  readonly kind: ProviderFailure;
  readonly is_transient: boolean;
  /** How long the provider asked us to wait, when it said so. */
  readonly retry_after_ms: number | undefined;

  constructor(
    kind: ProviderFailure,
    { sentence, retry_after_ms }: { sentence?: string; retry_after_ms?: number } = {},
  ) {
    const failure = FAILURES[kind];
    super(failure.code, sentence ?? failure.sentence, { retryable: failure.is_transient });
    this.kind = kind;
    this.is_transient = failure.is_transient;
    this.retry_after_ms = retry_after_ms;
  }

  /** The reason stored on a run that this failure ends. */
  get reason_code() {
    return REASONS[this.kind] ?? 'PROVIDER_ERROR';
  }
}

/** Providers report an empty account or a wrong key under ordinary statuses too (400, 429): the body tells. */
const NO_CREDIT = /insufficient[_ ](quota|credit|fund|balance)|credit balance|billing_hard_limit/i;
const WRONG_KEY = /api[_ ]key (is )?(not valid|invalid)|valid api key/i;
const RETRY_AFTER_MAX_MS = 120_000;

/** Classifies an error response. Its body is never shown or logged: it may quote the key or the firm's text. */
export function error_of_response(model: string, status: number, body: string, retry_after?: string | null) {
  if (status === 402 || NO_CREDIT.test(body)) return new ProviderError('over_quota');
  if (status === 401 || status === 403 || WRONG_KEY.test(body)) return new ProviderError('key_refused');
  if (status === 408 || status === 429 || status >= 500) {
    const seconds = Number(retry_after);
    const retry_after_ms = seconds > 0 ? Math.min(seconds * 1000, RETRY_AFTER_MAX_MS) : undefined;
    return new ProviderError('busy', { retry_after_ms });
  }
  const sentence = `Le fournisseur n’a pas accepté le modèle « ${model} » (réponse ${status}).`;
  return new ProviderError('request_refused', { sentence });
}
