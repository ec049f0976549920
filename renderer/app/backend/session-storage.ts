/** The part of the page's storage that the client asks for. */
export type TextStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

export const SESSION_KEY = 'zelu-session';

/** Local storage that never throws: if it is full, blocked or missing, values are kept in memory. */
export function make_safe_storage(open: () => TextStorage): TextStorage {
  const memory = new Map<string, string>();
  const attempt = <T>(use: (storage: TextStorage) => T): T | undefined => {
    try {
      return use(open());
    } catch {
      return undefined;
    }
  };
  return {
    getItem: (key) => memory.get(key) ?? attempt((storage) => storage.getItem(key)) ?? null,
    setItem(key, value) {
      memory.set(key, value);
      attempt((storage) => {
        storage.setItem(key, value);
        memory.delete(key);
      });
    },
    removeItem(key) {
      memory.delete(key);
      attempt((storage) => storage.removeItem(key));
    },
  };
}

export const session_storage = make_safe_storage(() => localStorage);
