import {
  createCipheriv,
  createDecipheriv,
  createHmac,
  hkdfSync,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto';

/** The length of the master key, from which all other keys are derived. */
export const KEY_BYTES = 32;

const SCRYPT = { N: 16384, r: 8, p: 1 };
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encryption and signing with the data folder's key. Each purpose has its own derived key, so that none can be used for
 * another.
 */
export type Secrets = {
  /** Decrypting needs the same `row_id`, so a value copied into another row is unreadable. */
  encrypt(text: string, row_id: string): string;
  decrypt(sealed: string, row_id: string): string;
  /** A short, URL-safe signature of the text. */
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

/** Compares in constant time. */
export function equal_texts(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  return a.length === b.length && timingSafeEqual(a, b);
}

export async function hash_password(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt);
  return `${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

/** Without a stored hash it takes as long and returns false, so that timing reveals no accounts. */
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
