/*
 * Starts the application on the Chromium host; a StartFailure prints only its sentence, other
 * errors print whole.
 */
import { start } from '../../start.ts';
import { open_chromium_host } from './host.ts';
import { StartFailure } from './start-failure.ts';

try {
  start(await open_chromium_host(process.env));
} catch (error) {
  console.error(error instanceof StartFailure ? error.message : error);
  process.exit(1);
}
