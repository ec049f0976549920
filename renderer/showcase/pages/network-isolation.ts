import { API_ORIGIN } from '#renderer/app/backend/build-settings.ts';

/** Refuses every request to the back end, as a network failure would. Returns the function that allows them again. */
export function block_backend_fetch(origin = API_ORIGIN): () => void {
  const previous = window.fetch;
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    // A build without a back end has an empty origin, with which every address would begin.
    if (origin === '' || !address.startsWith(origin)) return previous.call(window, input, init);
    return Promise.reject(new TypeError('Vitrine documents-hote : aucune requête réseau.'));
  };
  return () => {
    window.fetch = previous;
  };
}
