/** What keeps the back end from starting, as one French sentence for the person who started it. */
export class StartError extends Error {}
