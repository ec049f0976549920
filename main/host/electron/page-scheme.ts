import { protocol } from 'electron';
import { read_page_file } from '../page-files.ts';

const SCHEME = 'zelu';
export const BUILT_PAGE = `${SCHEME}://page/index.html`;

/** To be called before the platform is ready. As a local file, the page could read all other files of its user. */
export function claim_page_scheme(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true } },
  ]);
}

export function serve_built_page(folder: string): void {
  protocol.handle(SCHEME, async ({ url }) => {
    const file = await read_page_file(folder, url);
    return file ? new Response(file.content, { headers: { 'Content-Type': file.type } }) : Response.error();
  });
}
