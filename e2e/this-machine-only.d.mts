/**
 * Declares a module without exports, which is imported for its effect alone.
 */
export {};
