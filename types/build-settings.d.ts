/** Settings fixed when the page is built (see `vite.config.ts`). */
declare const __API_ORIGIN__: string;
declare const __PUBLIC_KEY__: string;
declare const __MCP_ADDRESS__: string;
declare const __APP_VERSION__: string;
