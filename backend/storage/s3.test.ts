import { once } from 'node:events';
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { s3_fetch, sign_s3_request } from './s3.ts';

const STORE = {
  endpoint_url: 'https://examplebucket.s3.amazonaws.com',
  bucket: 'examplebucket',
  region: 'us-east-1',
  access_key_id: 'AKIAIOSFODNN7EXAMPLE',
  secret_access_key: 'wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY',
};
const EMPTY = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';

test.each([
  [
    'GET',
    '/test.txt',
    { range: 'bytes=0-9', 'x-amz-content-sha256': EMPTY },
    'f0e8bdb87c964420e857bd35b5d6ed310bd44f0170aba48dd91039c6036bdb41',
  ],
  [
    'PUT',
    '/test%24file.text',
    {
      date: 'Fri, 24 May 2013 00:00:00 GMT',
      'x-amz-storage-class': 'REDUCED_REDUNDANCY',
      'x-amz-content-sha256': '44ce7dd67c959e0d3524ffac1771dfbba87d2b6b4b4e99e42034a8b803f8b072',
    },
    '98ad721746da40c64f1a55b78f14c238d841ea1380cd77a1b5971af0ece108bd',
  ],
])('%s %s is signed as the protocol’s own example', (method, path, others, signature) => {
  const headers = { ...others, 'x-amz-date': '20130524T000000Z' };
  const signed = sign_s3_request(STORE, { method, url: new URL(path, STORE.endpoint_url), headers });
  expect(signed['authorization']).toMatch(new RegExp(`Signature=${signature}$`));
});

test('a file of the largest size is read back whole', async () => {
  const size = 25_000_000;
  const server = createServer((_request, response) => response.end(Buffer.alloc(size))).listen(0, '127.0.0.1');
  onTestFinished(() => {
    server.close();
    vi.unstubAllEnvs();
  });
  await once(server, 'listening');
  vi.stubEnv('ZELU_SORTANT_LOCAL', '1');
  const store = { ...STORE, endpoint_url: `http://127.0.0.1:${Object(server.address()).port}` };
  const response = await s3_fetch(store, { method: 'GET', key: 'bail.pdf' });
  expect((await response.arrayBuffer()).byteLength).toBe(size);
});
