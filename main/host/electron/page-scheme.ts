import { protocol } from 'electron';
import { read_page_file } from '../page-files.ts';

const SCHEME = 'zelu';
export const BUILT_PAGE = `${SCHEME}://page/index.html`;

/** Call before Electron is ready. A custom scheme is used because a `file:` page could read the user's other files. */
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
