// Keeps tests and benchmarks from reaching other machines, such as the public registers that a company's sheet
// consults. Every outgoing call of the back end resolves its host first, so unknown names are enough to stop it.
// Importing this file protects the current process and the Node processes that it starts.
import dns from 'node:dns/promises';
import { syncBuiltinESMExports } from 'node:module';

const { lookup } = dns;
const LOCAL_NAME = /^(localhost|127(\.\d+){3}|::1)$/;

dns.lookup = async (host, options) => {
  if (LOCAL_NAME.test(host)) return lookup(host, options);
  throw Object.assign(new Error(`${host} is not on this machine`), { code: 'ENOTFOUND' });
};
syncBuiltinESMExports();

const preload = `--import=${import.meta.url}`;
const inherited = process.env.NODE_OPTIONS ?? '';
if (!inherited.includes(preload)) process.env.NODE_OPTIONS = `${inherited} ${preload}`.trim();
