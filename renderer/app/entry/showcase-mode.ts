/** Whether the page address asks for the design gallery instead of the application. */
export function is_showcase_mode(): boolean {
  return typeof window !== 'undefined' && new URLSearchParams(window.location.search).get('showcase') === '1';
}
