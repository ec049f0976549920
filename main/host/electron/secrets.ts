import { safeStorage } from 'electron';
import type { HostSecrets } from '../types.ts';

/** Prefix of values that Linux encrypted without a key ring, using a publicly known password. */
const KNOWN_PASSWORD_MARK = 'v10';

export const SECRETS: HostSecrets = {
  is_available: async () => {
    if (!(await safeStorage.isAsyncEncryptionAvailable())) return false;
    // On Linux, encryption is reported as available even without a working key ring: test it on a sample.
    return process.platform !== 'linux' || !(await encrypt('zelu')).toString('latin1').startsWith(KNOWN_PASSWORD_MARK);
  },
  encrypt,
  decrypt: async (bytes) => (await safeStorage.decryptStringAsync(bytes)).result,
};

function encrypt(text: string): Promise<Buffer> {
  return safeStorage.encryptStringAsync(text);
}
