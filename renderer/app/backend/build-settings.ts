export const APP_VERSION = __APP_VERSION__;

/** Sent with every call; it also stands for the bearer while nobody is signed in. */
export const PUBLIC_KEY = __PUBLIC_KEY__;

/** Where the back end answers: fixed by the build, or the origin of the page itself. */
export const API_ORIGIN = __API_ORIGIN__ || globalThis.location?.origin;
