import {
  createCipheriv,
  createDecipheriv,
  createHmac,
  hkdfSync,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto';

/** Of the key from which all others are made. */
export const KEY_BYTES = 32;

const SCRYPT = { N: 16384, r: 8, p: 1 };
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** What the key of a data folder protects. Each purpose has a key of its own, so that none can stand in for another. */
export type Secrets = {
  /** The text can only be read back with the same `row_id`: a value copied into another row is worth nothing. */
  encrypt(text: string, row_id: string): string;
  decrypt(sealed: string, row_id: string): string;
  /** A short proof that this back end has written the text, in characters that need no escaping in an address. */
  sign(purpose: string, text: string): string;
  verify(purpose: string, text: string, signature: string): boolean;
  key_for(purpose: string): Uint8Array;
};

export function make_secrets(master_key: Uint8Array): Secrets {
  const keys = new Map<string, Uint8Array>();
  function key_for(purpose: string): Uint8Array {
    const known = keys.get(purpose);
    if (known) return known;
    const key = new Uint8Array(hkdfSync('sha256', master_key, '', purpose, 32));
    keys.set(purpose, key);
    return key;
  }
  const sign = (purpose: string, text: string) =>
    createHmac('sha256', key_for(purpose)).update(text).digest('base64url');

  return {
    key_for,
    sign,
    verify: (purpose, text, signature) => equal_texts(sign(purpose, text), signature),
    encrypt(text, row_id) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', key_for('values'), nonce).setAAD(Buffer.from(row_id));
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
    },
    decrypt(sealed, row_id) {
      const bytes = Buffer.from(sealed, 'base64');
      const decipher = createDecipheriv('aes-256-gcm', key_for('values'), bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAAD(Buffer.from(row_id)).setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
      return decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}

/** Takes as long for a wrong first letter as for a wrong last one. */
export function equal_texts(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  return a.length === b.length && timingSafeEqual(a, b);
}

export async function hash_password(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt);
  return `${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

/** Without a stored hash it works as long and answers no, so that nobody learns which addresses exist. */
export async function is_password(password: string, stored: string | null): Promise<boolean> {
  const [salt = '', hash = ''] = (stored ?? 'AAAAAAAAAAAAAAAAAAAAAA.').split('.');
  const found = await derive(password, Buffer.from(salt, 'base64url'));
  return equal_texts(found.toString('base64url'), hash);
}

function derive(password: string, salt: Uint8Array): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(password.normalize('NFC'), salt, 32, SCRYPT, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
