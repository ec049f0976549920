/*
 * Decides whether an endpoint address may be used with a given provider, answering null to accept
 * it or a French message to refuse it. endpoint_url_error judges the address alone, first as raw
 * text and then as a parsed URL; provider_endpoint_error starts from it and adds the
 * reserved-address check for providers that receive content. The foreign-provider and router
 * checks compare the address with origins derived from the registry on each call, and do not run
 * the syntax rules. Each check therefore covers its own risk, and a null from one says nothing
 * about the others.
 */
import {
  AI_PROVIDER_REGISTRY,
  type AiProviderId,
  credential_category,
  credential_usages,
  find_provider,
} from './ai-providers.ts';
import {
  canonical_origin,
  has_ambiguous_authority,
  has_malformed_percent_escape,
  has_non_ascii_host,
  normalize_host,
  parse_address,
  parse_without_user,
  url_origin,
} from './endpoint-addresses.ts';
import { has_invalid_punycode_label } from './punycode.ts';

export const ENDPOINT_HOTE_NON_ASCII = 'ENDPOINT_HOTE_NON_ASCII';
export const ORIGINE_D_UN_AUTRE_FOURNISSEUR = 'ORIGINE_D_UN_AUTRE_FOURNISSEUR';
/** The generic message; a form may replace it with its own. */
export const ENDPOINT_UNREADABLE = 'endpoint_url illisible';

/** Usages that receive the firm's content. */
export const PRIVATE_ADDRESS_GUARDED_USAGES: readonly string[] = ['llm', 'embeddings'];

const LOCAL_HOSTS = ['localhost', '0.0.0.0', '::'];
const LOCAL_SUFFIXES = ['.local', '.internal', '.localhost'];
/** Loopback and mapped addresses, unique local ones, link-local ones. */
const RESERVED_IPV6 = /^(::|f[cd]|fe[89ab])/;
/**
 * Leading zeros are excluded because parsers disagree on them: 010 may be read as ten or, in
 * octal, as eight. Such forms fall through to NUMBERS_ONLY.
 */
const CANONICAL_IPV4 = /^(0|[1-9]\d{0,2})(\.(0|[1-9]\d{0,2})){3}$/;
/**
 * Matches the short and hexadecimal spellings of an IPv4 address, with any number of parts:
 * 2130706433 and 0x7f.1 can both mean 127.0.0.1. Only lower-case hexadecimal matches, so the name
 * must be normalized first.
 */
const NUMBERS_ONLY = /^(\d+|0x[0-9a-f]+)(\.(\d+|0x[0-9a-f]+))*$/;

/** In order: the first rule that an address breaks gives the message. */
const TEXT_RULES: { breaks: (address: string) => boolean; message: string }[] = [
  {
    // The text is not trimmed, so a leading space breaks this rule; an upper-case scheme does not.
    breaks: (address) => !/^https?:\/\//i.test(address),
    message: 'endpoint_url doit commencer par http:// ou https://',
  },
  {
    breaks: has_ambiguous_authority,
    message:
      'endpoint_url ambigu : ni barre oblique inverse (\\), ni caractère de contrôle, ni « @ » (même encodé %40) avant le chemin — tous les serveurs ne liraient pas la même adresse',
  },
  {
    breaks: has_non_ascii_host,
    message:
      "Le nom de domaine de l'adresse doit s'écrire en caractères ASCII : un nom accentué ou en pleine chasse s'écrit sous sa forme « xn--… » (punycode), que votre fournisseur indique",
  },
  {
    breaks: has_malformed_percent_escape,
    message:
      'endpoint_url illisible : avant le chemin, un « % » doit être suivi de deux chiffres hexadécimaux (%2E, par exemple)',
  },
  { breaks: (address) => parse_address(address) === null, message: ENDPOINT_UNREADABLE },
];

/** Rules for an address that parses, in order. */
const URL_RULES: { breaks: (url: URL) => boolean; message: string }[] = [
  {
    breaks: ({ hostname }) => has_invalid_punycode_label(hostname),
    message:
      "Le nom de domaine de l'adresse contient un label « xn--… » invalide (vide, sans caractère accentué, ou mal encodé) : recopiez l'adresse exacte que votre fournisseur indique",
  },
  {
    // A bare '?' or '#' passes, because URL then gives an empty search or hash.
    breaks: ({ search, hash }) => search !== '' || hash !== '',
    message: 'endpoint_url ne doit porter ni paramètres (?…) ni fragment (#…) — une clé y vivrait en clair',
  },
  {
    breaks: ({ protocol, hostname }) => protocol === 'http:' && !is_private_host(hostname),
    message: "https obligatoire vers un hôte public — http n'est admis que vers un service privé/self-hosté",
  },
];

/** A private-network host, for which plain http is allowed. */
export function is_private_host(host: string): boolean {
  const name = normalize_host(host);
  // An empty name is not private here yet is reserved in is_reserved_address, so both functions
  // lean towards refusal.
  if (name === '') return false;
  // A name with neither dot nor colon is a single label, such as 'reranker', and counts as
  // private. The IPv6 ranges other than '::1' and '::' do not, so plain http to fd00::1 is
  // refused.
  if (is_local_name(name) || name === '::1' || !/[.:]/.test(name)) return true;
  return /^\d{1,3}(\.\d{1,3}){3}$/.test(name) && is_private_ipv4(name);
}

/** An address that means the caller's own machine or network, or that no public server has. */
export function is_reserved_address(host: string): boolean {
  const name = normalize_host(host);
  // A name still holding '%' counts as reserved without further analysis. The last pattern catches
  // IPv6 written out with leading zero groups, such as 0:0:0:0:0:0:0:1, which does not start with
  // '::'.
  if (name === '' || is_local_name(name) || name.includes('%') || /^(0{1,4}:){2}/.test(name)) return true;
  if (name.includes(':')) return RESERVED_IPV6.test(name.replace(/^0+(?=[0-9a-f])/, ''));
  if (CANONICAL_IPV4.test(name)) return is_private_ipv4(name) || is_special_ipv4(name);
  // Reached by numeric hosts that are not in canonical form: they are all reserved, without
  // working out which address they mean. An ordinary domain name gives false.
  return NUMBERS_ONLY.test(name);
}

function is_local_name(name: string): boolean {
  return LOCAL_HOSTS.includes(name) || LOCAL_SUFFIXES.some((suffix) => name.endsWith(suffix));
}

function is_private_ipv4(address: string): boolean {
  const [a = 0, b = 0] = address.split('.').map(Number);
  return a === 10 || a === 127 || (a === 192 && b === 168) || (a === 172 && b >= 16 && b <= 31);
}

/** "This network", link-local, shared by carriers, multicast and above. */
function is_special_ipv4(address: string): boolean {
  const [a = 0, b = 0] = address.split('.').map(Number);
  return a === 0 || a >= 224 || (a === 169 && b === 254) || (a === 100 && b >= 64 && b <= 127);
}

/** The origin of a provider's own API. */
export function declared_api_origin(api_base: string | null): string | null {
  if (!api_base || has_ambiguous_authority(api_base)) return null;
  if (has_non_ascii_host(api_base) || has_malformed_percent_escape(api_base)) return null;
  return canonical_origin(api_base);
}

export function provider_api_origins(): { origine: string; fournisseur: AiProviderId }[] {
  return AI_PROVIDER_REGISTRY.flatMap(({ id, api_base }) => {
    // Providers without a usable origin are dropped, so no entry holds null and provider_of_origin
    // cannot match an unreadable address to one of them.
    const origine = declared_api_origin(api_base);
    return origine === null ? [] : [{ origine, fournisseur: id }];
  }).sort((a, b) => by_code_units(a.origine, b.origine));
}

export function provider_of_origin(address: string | null): AiProviderId | null {
  const origin = canonical_origin(address);
  return provider_api_origins().find(({ origine }) => origine === origin)?.fournisseur ?? null;
}

export function cantoned_provider_hosts(): { hote: string; fournisseur: AiProviderId; origine: string }[] {
  return AI_PROVIDER_REGISTRY.flatMap(({ id, api_base, cantonnement }) => {
    if (!cantonnement || !api_base) return [];
    const hote = normalize_host(parse_address(api_base)?.hostname ?? '');
    // Uses url_origin, not canonical_origin, because cantoned_router_endpoint_error compares it
    // with the url_origin of the address: both sides must come from the same function.
    const origine = url_origin(api_base);
    return hote === '' || origine === null ? [] : [{ hote, fournisseur: id, origine }];
  }).sort((a, b) => by_code_units(a.hote, b.hote));
}

/**
 * Plain comparison keeps the order independent of the locale, unlike localeCompare.
 */
function by_code_units(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Validates an address, independently of the provider. */
export function endpoint_url_error(address: string): string | null {
  const broken = TEXT_RULES.find(({ breaks }) => breaks(address));
  if (broken) return broken.message;
  // new URL throws on text it cannot parse, so this must stay after TEXT_RULES, whose last rule
  // refuses an address that parse_address cannot read.
  const url = new URL(address);
  return URL_RULES.find(({ breaks }) => breaks(url))?.message ?? null;
}

/** Refuses an address to which the firm's content must not be sent. */
export function provider_endpoint_error(provider_id: string, address: string | null | undefined): string | null {
  // A missing or empty address is accepted before any rule runs, even for an unknown provider.
  if (!address) return null;
  const syntax_error = endpoint_url_error(address);
  if (syntax_error !== null) return syntax_error;
  // An unknown id can still have category 'ia', as 'acme' does in the tests, so the registry
  // lookup is needed as well. Without this step an id with no declared usages would be accepted
  // below.
  if (credential_category(provider_id) === 'ia' && !find_provider(provider_id)) {
    return `Fournisseur « ${provider_id} » inconnu de zelu : ses usages ne sont pas déclarés, donc rien ne permet de vérifier où vos données partiraient. Choisissez un fournisseur de la liste.`;
  }
  // Keeps only the usages that receive content. An empty list accepts reserved addresses, which
  // lets a self-hosted service run on 10.0.0.1.
  const usages = credential_usages(provider_id).filter((usage) => PRIVATE_ADDRESS_GUARDED_USAGES.includes(usage));
  const { hostname } = new URL(address);
  if (usages.length === 0 || !is_reserved_address(hostname)) return null;
  return `Adresse refusée : « ${hostname} » est une adresse de réseau privé, elle n'est pas joignable depuis Internet. Or « ${provider_id} » sert ${usages.join(' et ')} : le contenu de vos dossiers lui est envoyé, il doit donc être atteint à une adresse publique en https.`;
}

/** Refuses another provider's API: a key declared under this provider would be sent there. */
export function foreign_provider_endpoint_error(
  provider_id: string,
  address: string | null | undefined,
): string | null {
  if (!address || credential_category(provider_id) !== 'ia') return null;
  const url = parse_address(address);
  // An unreadable address gives null here; reporting it is the work of endpoint_url_error.
  if (!url || is_private_host(url.hostname)) return null;
  const owner = provider_of_origin(address);
  if (owner === null || owner === provider_id) return null;

  const label_of = (id: string) => find_provider(id)?.label ?? id;
  return `L'adresse « ${canonical_origin(address)} » est celle de ${label_of(owner)} (« ${owner} ») : elle ne peut pas servir une clé déclarée sous ${label_of(provider_id)} (« ${provider_id} »). Choisissez ${label_of(owner)} comme fournisseur, ou corrigez l'adresse.`;
}

/** A region-restricted router must use its own origin, and no other provider may use its host. */
export function cantoned_router_endpoint_error(provider_id: string, address: string | null | undefined): string | null {
  if (!address) return null;
  const routers = cantoned_provider_hosts();
  const host = normalize_host(parse_without_user(address)?.hostname ?? '');
  // An unreadable address gives an empty host, which matches nothing because
  // cantoned_provider_hosts drops empty ones.
  const owner = routers.find(({ hote, fournisseur }) => hote === host && fournisseur !== provider_id);
  if (owner) {
    return `l'hôte « ${host} » est celui du routeur cantonné « ${owner.fournisseur} » : il ne peut pas être déclaré sous le fournisseur « ${provider_id} ». Sa souveraineté est portée par l'adaptateur dédié de ce routeur (bloc de résidence imposé sur chaque requête), et cet adaptateur n'est fabriqué que pour le fournisseur qui le déclare.`;
  }
  const router = routers.find(({ fournisseur }) => fournisseur === provider_id);
  // Providers that are not routers stop here with null. For a router, an unreadable address has no
  // matching origin and is refused.
  if (!router || url_origin(address) === router.origine) return null;
  return `le fournisseur « ${provider_id} » est un routeur CANTONNÉ : sa clé ne s'utilise qu'à l'adresse qu'il déclare (${router.origine}). Une autre origine — schéma http, port explicite, autre hôte, point final — n'atteindrait pas le routeur sous le bloc de résidence qui fait sa conformité, et pourrait envoyer la clé en clair.`;
}
