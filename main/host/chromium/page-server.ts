import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { read_page_file } from '../page-files.ts';
import { StartFailure } from './start-failure.ts';

/** Serves the built page on the loopback interface and returns its URL. */
export function serve_page(folder: string, port: number): Promise<string> {
  const server = createServer(async (request, response) => {
    const file = await read_page_file(folder, `http://127.0.0.1${request.url}`);
    if (!file) {
      response.writeHead(404).end();
      return;
    }
    // A policy in the page's own markup can't forbid framing.
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
    response.writeHead(200, { 'Content-Type': file.type, 'Cache-Control': 'no-cache' }).end(file.content);
  });
  return new Promise((resolve, reject) => {
    server.once('error', () => {
      reject(new StartFailure(`zelu est déjà ouvert, ou un autre programme occupe le port ${port} de ce poste.`));
    });
    server.listen(port, '127.0.0.1', () => {
      resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    });
  });
}
