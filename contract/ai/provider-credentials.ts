/*
 * Declares the wire contract for the calls that store and delete a firm's AI provider key, read
 * the providers the platform can serve, and switch the platform key. Each field schema checks one
 * value by itself. The rules of the credential input then weigh `provider` against `model` and
 * `endpoint_url`, through helpers shared with the renderer. Those helpers return a message or
 * null, which the two functions below turn into faults for the rules.
 */
import { z } from 'zod';
import { define_call, define_procedure } from '#contract/kit/call.ts';
import { closed, type Fault, open, with_rules } from '#contract/kit/object-modes.ts';
import { text, trim_spaces, within_char_limit } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { AI_PROVIDER_IDS } from '#renderer/manifest/registries/ai-providers.ts';
import { has_non_ascii_host } from '#renderer/manifest/registries/endpoint-addresses.ts';
import {
  CONTROL_OR_BIDI_PATTERN,
  looks_like_key,
  MODEL_TEXT_REFUSED,
  ModelName,
  model_text_allowed,
} from '#renderer/manifest/registries/model-names.ts';
import {
  cantoned_router_endpoint_error,
  ENDPOINT_HOTE_NON_ASCII,
  endpoint_url_error,
  foreign_provider_endpoint_error,
  ORIGINE_D_UN_AUTRE_FOURNISSEUR,
  provider_endpoint_error,
} from '#renderer/manifest/registries/provider-endpoints.ts';

const ENDPOINT = text({
  // A tab or a line break around an address is kept, and then refused.
  normalise: trim_spaces,
  rules: [
    {
      // Measured after the surrounding spaces are trimmed, so they do not count towards the 2,000.
      holds: (address) => within_char_limit(address, 2000),
      message: 'endpoint_url ne doit pas dépasser 2 000 caractères Unicode',
    },
    {
      // Has a rule and a code of its own so that a caller can tell an accented host from the other
      // malformed addresses, which share the general message of the next rule.
      holds: (address) => !has_non_ascii_host(address),
      message: `${ENDPOINT_HOTE_NON_ASCII} : le nom de domaine de endpoint_url doit s'écrire en ASCII (forme « xn--… » pour un nom accentué ou en pleine chasse)`,
      code: ENDPOINT_HOTE_NON_ASCII,
    },
    {
      // The helper returns null for an acceptable address; its own text is dropped here in favour
      // of the single message below.
      holds: (address) => endpoint_url_error(address) === null,
      message:
        'endpoint_url invalide : URL http(s) explicite, sans identifiants (user:pass@…), sans paramètres (?…) ni fragment (#…), sans barre oblique inverse, caractère de contrôle ni « @ »/%40 avant le chemin, en https hors hôte privé/self-hosté',
    },
  ],
});

const API_KEY = text({
  min: 1,
  rules: [
    {
      // With `min: 1`, an empty key is refused, whereas null or a missing key passes because the
      // field is nullish.
      holds: (key) => within_char_limit(key, 8000),
      message: 'api_key ne doit pas dépasser 8 000 caractères Unicode',
    },
  ],
});

/** Visible to every member of the firm. */
const DISPLAY_NAME = text({
  trim: true,
  rules: [
    {
      holds: (name) => within_char_limit(name, 120),
      message: 'libelle ne doit pas dépasser 120 caractères Unicode',
    },
    {
      // The label is shown to other people, and bidi marks could make it read differently from
      // what it contains.
      holds: (name) => !CONTROL_OR_BIDI_PATTERN.test(name),
      message: 'libelle ne doit contenir ni caractère de contrôle ni marque bidi',
    },
    {
      // Catches a key pasted into the wrong field before it becomes readable by the whole firm.
      holds: (name) => !looks_like_key(name),
      message:
        "libelle ressemble à une clé — un libellé est un nom d'écran lisible par tous les membres, jamais un secret",
    },
  ],
});

/** The firm's key for one provider. The rules prevent it from being sent to any address but the provider's own. */
export const ProviderCredentialInput = with_rules(
  closed(() => ({
    provider: z.enum(AI_PROVIDER_IDS),
    model: ModelName.nullish(),
    endpoint_url: ENDPOINT.nullish(),
    api_key: API_KEY.nullish(),
    libelle: DISPLAY_NAME.nullish(),
  })),
  [
    {
      path: ['model'],
      // The loose `== null` covers both null and undefined, so a request without a model passes
      // and the provider is consulted only when there is a text to judge.
      holds: ({ model, provider }) => model == null || model_text_allowed(model, provider),
      message: MODEL_TEXT_REFUSED,
    },
    { path: ['provider'], fault_of: ({ provider, endpoint_url }) => foreign_origin_fault(provider, endpoint_url) },
    {
      path: ['endpoint_url'],
      // Kept apart from the next rule although both report on `endpoint_url`: each asks a
      // different helper, and either one can refuse the address.
      fault_of: ({ provider, endpoint_url }) => fault(provider_endpoint_error(provider, endpoint_url)),
    },
    {
      path: ['endpoint_url'],
      fault_of: ({ provider, endpoint_url }) => fault(cantoned_router_endpoint_error(provider, endpoint_url)),
    },
  ],
);
/**
 * Shares the schema's name, so one import gives both the validator and the type. It is the output
 * type, that of the values after parsing.
 */
export type ProviderCredentialInput = z.infer<typeof ProviderCredentialInput>;

export const PROVIDER_CONFIGURE_CALL = define_call({
  path: 'configure-provider',
  request: ProviderCredentialInput,
  response: closed(() => ({ credential: open({ id: UUID }) })),
  creates: true,
  replaces: true,
});

/** The providers that this back end can serve without a key of the firm, whether or not the firm accepts that. */
export const PLATFORM_PROVIDERS_CALL = define_call({
  path: 'settings-read/platform-providers',
  request: closed(() => ({})),
  response: closed(() => ({ providers: z.array(text({ min: 1, max: 64 })) })),
});

/**
 * Bridges two conventions: the endpoint helpers say "no error" with null, while a rule's
 * `fault_of` says it with undefined.
 */
function fault(message: string | null): Fault | undefined {
  return message === null ? undefined : { message };
}

/**
 * Gives the fault a code, unlike `fault`, and also puts that code in front of the message, so the
 * reason survives where only the text is passed on. The rule that calls it reports on `provider`,
 * not on the address.
 */
function foreign_origin_fault(provider: string, address: string | null | undefined): Fault | undefined {
  const message = foreign_provider_endpoint_error(provider, address);
  if (message === null) return undefined;
  return { message: `${ORIGINE_D_UN_AUTRE_FOURNISSEUR} : ${message}`, code: ORIGINE_D_UN_AUTRE_FOURNISSEUR };
}

/**
 * Takes the provider as plain text of 1 to 200 characters, not as a member of `AI_PROVIDER_IDS`,
 * so an id that is absent from that list still passes this schema.
 */
export const PROVIDER_CREDENTIAL_DELETE_PROCEDURE = define_procedure({
  path: 'delete_tenant_provider_credential',
  request: closed(() => ({ p_provider: text({ min: 1, max: 200 }) })),
  response: z.boolean(),
});

export const SET_PLATFORM_KEY_PROCEDURE = define_procedure({
  path: 'set_cle_plateforme_ia',
  request: closed(() => ({ p_active: z.boolean() })),
  response: z.boolean(),
});
