import type { HostApp } from './host/types.ts';

type Environment = Record<string, string | undefined>;

/** The page that every window shows: the built one, or during development the one named by `ZELU_PAGE_URL`. */
export function page_address(
  app: Pick<HostApp, 'is_packaged' | 'built_page'>,
  environment: Environment,
): { address: string; is_built: boolean } {
  const served = app.is_packaged ? undefined : environment.ZELU_PAGE_URL;
  const address = served || app.built_page;
  const query = environment.ZELU_SHOWCASE === '1' ? `${address.includes('?') ? '&' : '?'}showcase=1` : '';
  return { address: `${address}${query}`, is_built: !served };
}

/** Whether two URLs are the same, ignoring query and fragment. */
export function is_same_document(address: string, other: string): boolean {
  return URL.canParse(address) && document_of(address) === document_of(other);
}

function document_of(address: string): string {
  const url = new URL(address);
  url.search = '';
  url.hash = '';
  return url.href;
}
