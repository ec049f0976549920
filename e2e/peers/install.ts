// Installs the peers one after the other, before the whole suite. Left to the test files, which run side by side,
// one of them could take a half-installed program for a ready one.
import { obtain_peer } from './peer.ts';
import { POSTGRES } from './postgres.ts';
import { S3_SERVER } from './s3-store.ts';
import { WORDPRESS } from './wordpress.ts';

if (!process.env['ZELU_TEST_DATABASE_URL']) obtain_peer(POSTGRES);
obtain_peer(S3_SERVER);
obtain_peer(WORDPRESS);
