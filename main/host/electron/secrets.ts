import { safeStorage } from 'electron';
import type { HostSecrets } from '../types.ts';

/** How texts begin that Linux encrypted without a key ring, with a password that stands in the platform's own source. */
const KNOWN_PASSWORD_MARK = 'v10';

export const SECRETS: HostSecrets = {
  is_available: async () => {
    if (!(await safeStorage.isAsyncEncryptionAvailable())) return false;
    // Linux calls itself available in both cases, and names a key ring that may not answer: only a sample tells.
    return process.platform !== 'linux' || !(await encrypt('zelu')).toString('latin1').startsWith(KNOWN_PASSWORD_MARK);
  },
  encrypt,
  decrypt: async (bytes) => (await safeStorage.decryptStringAsync(bytes)).result,
};

function encrypt(text: string): Promise<Buffer> {
  return safeStorage.encryptStringAsync(text);
}
