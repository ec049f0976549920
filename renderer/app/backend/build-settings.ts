export const APP_VERSION = __APP_VERSION__;

/** Sent with every call; it is also the bearer token while nobody is signed in. */
export const PUBLIC_KEY = __PUBLIC_KEY__;

const page_origin = globalThis.location?.origin ?? '';

/**
 * Where the back end answers: fixed by the build, or the server of the page itself. Empty in a desktop package that
 * was built without it, whose page comes from no server.
 */
export const API_ORIGIN = __API_ORIGIN__ || (/^https?:/.test(page_origin) ? page_origin : '');

/** Where external assistants connect: fixed by the build, or the back end's own `/mcp`. */
export const MCP_ADDRESS = __MCP_ADDRESS__.trim() || (API_ORIGIN && `${API_ORIGIN.replace(/(?<!\/)\/+$/, '')}/mcp`);
