import { safeStorage } from 'electron';
import type { HostSecrets } from '../types.ts';

/** What Linux uses without a key ring: a password that stands in the platform's own source. */
const KNOWN_KEY_STORAGES = ['basic_text', 'unknown'];

export const SECRETS: HostSecrets = {
  is_available: async () => {
    if (process.platform === 'linux' && KNOWN_KEY_STORAGES.includes(safeStorage.getSelectedStorageBackend())) {
      return false;
    }
    return safeStorage.isAsyncEncryptionAvailable();
  },
  encrypt: (text) => safeStorage.encryptStringAsync(text),
  decrypt: async (bytes) => (await safeStorage.decryptStringAsync(bytes)).result,
};
