import { type Connection, DatabaseUnavailable, error_code } from './engine.ts';
import { StartError } from './start-error.ts';

const OLDEST_VERSION = 15;
const GUIDE = 'voir docs/server.md';
/** Node's codes, such as DEPTH_ZERO_SELF_SIGNED_CERT and UNABLE_TO_VERIFY_LEAF_SIGNATURE. */
const UNTRUSTED_CERTIFICATE = /CERT|LEAF_SIGNATURE/;

/** "127.0.0.1:5432/zelu". Messages name the server like this, since its URL holds a password. */
export function server_name(url: string): string {
  const parsed = URL.canParse(url) ? new URL(url) : undefined;
  // An unescaped "/", "?" or "#" in the password would make a part of it look like the host or the database.
  const is_ambiguous = parsed && `${parsed.pathname}${parsed.search}${parsed.hash}`.includes('@');
  if (!parsed || is_ambiguous || !/^postgres(ql)?:$/.test(parsed.protocol)) {
    throw new StartError(
      'ZELU_DATABASE_URL doit avoir la forme postgres://role:secret@machine:5432/base, les signes spéciaux du secret étant encodés (%2F pour /).',
    );
  }
  return `${parsed.host}${parsed.pathname}`;
}

type ServerFacts = { version: number; is_standby: boolean; has_our_locale: boolean };

/** Refuses a server on which names would be compared or sorted differently than in the embedded database. */
export async function check_server(connection: Connection, name: string): Promise<void> {
  const { rows } = await connection.query<ServerFacts>(
    `select current_setting('server_version_num')::integer / 10000 as version, pg_is_in_recovery() as is_standby,
       pg_encoding_to_char(encoding) = 'UTF8' and datcollate = 'C' and datctype ~* '^C\\.utf-?8$'
         and coalesce(to_jsonb(pg_database) ->> 'datlocprovider', 'c') = 'c' as has_our_locale
     from pg_database where datname = current_database()`,
  );
  const [facts] = rows;
  if (!facts || facts.version < OLDEST_VERSION) {
    throw new StartError(`zelu demande PostgreSQL ${OLDEST_VERSION} ou plus récent ; ${name} est plus ancien.`);
  }
  if (facts.is_standby) {
    throw new StartError(`La base ${name} est une réplique en lecture seule : indiquez le serveur principal.`);
  }
  if (!facts.has_our_locale) {
    throw new StartError(
      `La base ${name} doit être créée avec l’encodage UTF8, lc_collate « C » et lc_ctype « C.UTF-8 » (${GUIDE}).`,
    );
  }
}

/** Turns what went wrong while starting on a server into a sentence, where an administrator can act on it. */
export function explain_server_error(error: unknown, name: string): unknown {
  const code = error_code(error);
  if (code === '42501') {
    return new StartError(
      `Il manque un droit sur la base ${name} : le rôle de ZELU_DATABASE_URL doit en être propriétaire et membre de authenticated, zelu_writer et zelu_looker (${GUIDE}).`,
    );
  }
  if (!(error instanceof DatabaseUnavailable)) return error;
  if (code.startsWith('28')) {
    return new StartError(`Le serveur PostgreSQL de ${name} refuse le rôle ou le mot de passe de ZELU_DATABASE_URL.`);
  }
  if (code === '3D000') return new StartError(`La base ${name} n’existe pas : créez-la d’abord (${GUIDE}).`);
  if (code === 'SSL_NOT_SUPPORTED') {
    return new StartError(
      `Le serveur PostgreSQL de ${name} n’offre pas de connexion chiffrée : activez-y TLS, ou retirez sslmode de ZELU_DATABASE_URL.`,
    );
  }
  if (UNTRUSTED_CERTIFICATE.test(code)) {
    return new StartError(
      `Le certificat du serveur PostgreSQL de ${name} n’est pas reconnu (${code}) : il doit porter le nom de cette machine ; si son autorité est privée, indiquez-la dans NODE_EXTRA_CA_CERTS.`,
    );
  }
  return new StartError(
    `Le serveur PostgreSQL de ${name} est injoignable (${code}) : démarrez-le, ou corrigez ZELU_DATABASE_URL.`,
  );
}
