/*
 * Pins what the endpoint address rules answer: a French message for a refusal, null for an
 * accepted address. The tests go from the syntax rules alone, through the punycode and host
 * classifiers those rules rest on, to the checks that depend on the provider, and end with the
 * canonical origin used to compare servers. The provider checks run against the real registry,
 * without mocks, so they depend on the ids, usages and origins declared there. Messages are
 * written out here instead of imported, so a change of wording has to be made on both sides.
 */
import { describe, expect, test } from 'vitest';
import { canonical_origin } from './endpoint-addresses.ts';
import {
  cantoned_router_endpoint_error,
  endpoint_url_error,
  foreign_provider_endpoint_error,
  is_private_host,
  is_reserved_address,
  provider_endpoint_error,
} from './provider-endpoints.ts';
import { is_valid_punycode_label } from './punycode.ts';

const SCHEME = 'endpoint_url doit commencer par http:// ou https://';
const AMBIGUOUS =
  'endpoint_url ambigu : ni barre oblique inverse (\\), ni caractère de contrôle, ni « @ » (même encodé %40) avant le chemin — tous les serveurs ne liraient pas la même adresse';
const NOT_ASCII =
  "Le nom de domaine de l'adresse doit s'écrire en caractères ASCII : un nom accentué ou en pleine chasse s'écrit sous sa forme « xn--… » (punycode), que votre fournisseur indique";
const BAD_ESCAPE =
  'endpoint_url illisible : avant le chemin, un « % » doit être suivi de deux chiffres hexadécimaux (%2E, par exemple)';
const UNREADABLE = 'endpoint_url illisible';
const BAD_LABEL =
  "Le nom de domaine de l'adresse contient un label « xn--… » invalide (vide, sans caractère accentué, ou mal encodé) : recopiez l'adresse exacte que votre fournisseur indique";
const QUERY = 'endpoint_url ne doit porter ni paramètres (?…) ni fragment (#…) — une clé y vivrait en clair';
const PLAIN_HTTP = "https obligatoire vers un hôte public — http n'est admis que vers un service privé/self-hosté";

// Several of these addresses break more than one rule: the first rule gives the message.
test.each([
  ['ftp://us\\er@é.fr', SCHEME],
  [' https://ia.exemple.fr', SCHEME],
  ['https://user:pass@é.fr/?cle=1', AMBIGUOUS],
  ['https://ia.exemple.fr%40ailleurs.fr/v1', AMBIGUOUS],
  ['https://ia.exemple.fr/v1\\chat', AMBIGUOUS],
  ['https://ia.exemple.fr/v1\n', AMBIGUOUS],
  ['http://é%.fr', NOT_ASCII],
  ['https://ia%C3%A9.fr', NOT_ASCII],
  ['https://ia%2g.fr?a', BAD_ESCAPE],
  ['https://', UNREADABLE],
  ['http://127.0.0.08', UNREADABLE],
  ['http://xn--abc-.fr?a', BAD_LABEL],
  ['http://ia.exemple.fr?cle=1', QUERY],
  ['https://ia.exemple.fr/v1#cle', QUERY],
  ['http://ia.exemple.fr', PLAIN_HTTP],
  ['http://169.254.1.1', PLAIN_HTTP],
  ['http://100.64.0.1', PLAIN_HTTP],
  ['HTTPS://ia.exemple.fr/v1@2?', null],
  ['https://xn--caf-dma.fr/#', null],
  ['http://10.1.2.3:8080/v1', null],
  ['http://192.168.0.5', null],
  ['http://[::1]:11434', null],
  ['http://reranker', null],
  ['http://ia.internal', null],
])('the address %j is answered with %j', (address, message) => {
  expect(endpoint_url_error(address)).toBe(message);
});

// Each invalid label stops the decoder at a different point. '' and 'abc-' leave no digits to
// read, '-abc' starts on a hyphen, which is not a digit, and 'caf-dma9' ends inside an unfinished
// number. In '99999999' each digit is worth 35 and the eighth has weight 122500000, which pushes
// the index past 0x7fffffff.
test('only labels that decode to a character beyond ASCII are valid punycode', () => {
  const valid = ['caf-dma', 'CAF-DMA', 'bcher-kva', 'wgv71a119e'];
  // The last two stand for a control character and for half of a surrogate pair.
  const invalid = ['', 'abc-', '-abc', 'caf-dm!', 'abc', '99999999', 'caf-dma9', 'a-ba', '0y9bs4d'];
  // Comparing filtered lists, not booleans, makes a failure show which label was misjudged.
  expect(valid.filter(is_valid_punycode_label)).toEqual(valid);
  expect(invalid.filter(is_valid_punycode_label)).toEqual([]);
});

test.each([
  ['LOCALHOST.', true, true],
  ['intranet', true, false],
  ['ia.local', true, true],
  ['172.31.0.1', true, true],
  ['172.32.0.1', false, false],
  ['169.254.1.1', false, true],
  ['100.127.0.1', false, true],
  ['224.0.0.1', false, true],
  ['8.8.8.8', false, false],
  ['2130706433', true, true],
  ['0x7f.1', false, true],
  ['127.0.0.08', true, true],
  ['[::ffff:a00:1]', false, true],
  ['[fd00::1]', false, true],
  ['[fe90::1]', false, true],
  ['[2001:db8::1]', false, false],
  ['', false, true],
])('%j: private %s, reserved %s', (host, is_private, is_reserved) => {
  expect([is_private_host(host), is_reserved_address(host)]).toEqual([is_private, is_reserved]);
});

describe('an address declared under a provider', () => {
  test('must be public when the provider receives the content of the files', () => {
    expect(provider_endpoint_error('mistral', 'https://10.0.0.1/v1')).toBe(
      "Adresse refusée : « 10.0.0.1 » est une adresse de réseau privé, elle n'est pas joignable depuis Internet. Or « mistral » sert llm et embeddings : le contenu de vos dossiers lui est envoyé, il doit donc être atteint à une adresse publique en https.",
    );
    // Plain http to [::1] passes the syntax rules because the host is private, so this refusal
    // comes from the later reserved-address check.
    expect(provider_endpoint_error('openai', 'http://[::1]')).toContain('« [::1] »');
    // Neither of these two providers has a guarded usage, so a private address is accepted for
    // them.
    expect(provider_endpoint_error('bge_selfhost', 'http://10.0.0.1')).toBeNull();
    expect(provider_endpoint_error('object_store', 'https://10.0.0.1')).toBeNull();
  });

  test('is refused when nothing is known of the provider', () => {
    expect(provider_endpoint_error('acme', 'https://ia.exemple.fr')).toBe(
      'Fournisseur « acme » inconnu de zelu : ses usages ne sont pas déclarés, donc rien ne permet de vérifier où vos données partiraient. Choisissez un fournisseur de la liste.',
    );
    // Syntax is judged before the provider, so a malformed address gives its own message even
    // under an unknown id.
    expect(provider_endpoint_error('acme', 'ftp://ia.exemple.fr')).toBe(SCHEME);
    expect(provider_endpoint_error('acme', '')).toBeNull();
  });

  test("can't be the API of another provider", () => {
    // Upper case, the final dot, the default port and the path all disappear before the
    // comparison, so none of them hides the other provider's server.
    expect(foreign_provider_endpoint_error('openai', 'HTTPS://api.mistral.ai.:443/autre')).toBe(
      "L'adresse « https://api.mistral.ai » est celle de Mistral AI (« mistral ») : elle ne peut pas servir une clé déclarée sous OpenAI (« openai »). Choisissez Mistral AI comme fournisseur, ou corrigez l'adresse.",
    );
    expect(foreign_provider_endpoint_error('mistral', 'https://api.mistral.ai/v1')).toBeNull();
    // The check covers only ids of category 'ia'; any other id gets null, even at a known AI
    // origin.
    expect(foreign_provider_endpoint_error('seo_data', 'https://api.mistral.ai/v1')).toBeNull();
    expect(foreign_provider_endpoint_error('openai', 'http://10.0.0.1')).toBeNull();
  });

  const ROUTER_ORIGIN =
    "le fournisseur « eurouter » est un routeur CANTONNÉ : sa clé ne s'utilise qu'à l'adresse qu'il déclare (https://api.eurouter.ai). Une autre origine — schéma http, port explicite, autre hôte, point final — n'atteindrait pas le routeur sous le bloc de résidence qui fait sa conformité, et pourrait envoyer la clé en clair.";
  const ROUTER_HOST =
    "l'hôte « api.eurouter.ai » est celui du routeur cantonné « eurouter » : il ne peut pas être déclaré sous le fournisseur « openai ». Sa souveraineté est portée par l'adaptateur dédié de ce routeur (bloc de résidence imposé sur chaque requête), et cet adaptateur n'est fabriqué que pour le fournisseur qui le déclare.";
  // The two directions differ in strictness. The router must match its declared origin exactly, so
  // a final dot or another port is refused, while a foreign provider is refused on the host alone,
  // whatever the scheme, port, case or final dot.
  test.each([
    ['eurouter', 'https://api.eurouter.ai:443/un/autre/chemin', null],
    ['eurouter', 'http://api.eurouter.ai/api/v1', ROUTER_ORIGIN],
    ['eurouter', 'https://api.eurouter.ai:8443/api/v1', ROUTER_ORIGIN],
    ['eurouter', 'https://api.eurouter.ai./api/v1', ROUTER_ORIGIN],
    ['eurouter', 'https://moi@api.eurouter.ai/api/v1', ROUTER_ORIGIN],
    ['eurouter', 'illisible', ROUTER_ORIGIN],
    ['openai', 'http://API.eurouter.ai.:8080', ROUTER_HOST],
    ['openai', 'https://api.openai.com/v1', null],
  ])('%s at %s: the router and its own origin belong together', (provider_id, address, message) => {
    expect(cantoned_router_endpoint_error(provider_id, address)).toBe(message);
  });
});

test('one server has one canonical origin', () => {
  expect(canonical_origin('HTTP://[::1]:80/v1')).toBe('http://[::1]');
  // Every trailing dot goes, but a port that is not the scheme's default stays, since it reaches
  // another server.
  expect(canonical_origin('https://ia.exemple.fr..:8443/')).toBe('https://ia.exemple.fr:8443');
  for (const address of ['', 'ftp://ia.fr', 'https://moi@ia.fr', 'https://xn--abc-.fr', 'ia.fr']) {
    expect(canonical_origin(address)).toBeNull();
  }
});
