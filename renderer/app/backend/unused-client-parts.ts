// The page uses neither sockets nor the client's file store: the build puts these empty classes in the place of the
// client library's packages for them, which halves its size (see the aliases in `vite.config.ts`).

export class RealtimeClient {
  setAuth(): void {}
}

export class StorageClient {}

export class StorageApiError extends Error {}
