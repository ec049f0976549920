// The page uses neither the client library's realtime nor its storage package. The build replaces them with these empty
// classes, which halves the library's size (see the aliases in `vite.config.ts`).

export class RealtimeClient {
  setAuth(): void {}
}

export class StorageClient {}

export class StorageApiError extends Error {}
