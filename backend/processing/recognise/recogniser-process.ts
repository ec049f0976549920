// The child process of `recognise-pages.ts`: reads one page for each message. Its argument is its memory limit in MB.
import type { Fault } from '../extract/outcomes.ts';
import type { RecognisedPage } from '../extract/pdf/lines.ts';
import { open_pdf } from '../extract/pdf/open-pdf.ts';
import { start_watchdog } from '../extract/watchdog.ts';
import { open_engine } from './engine.ts';
import { recognise_page } from './recognise-page.ts';

/** The file comes with the first page. */
export type RecogniserJob = { page: number; bytes?: Uint8Array };
export type RecogniserAnswer = 'ready' | { recognised: RecognisedPage } | { fault: Fault };

start_watchdog(Number(process.argv[2]));
const engine = await open_engine();
let file: ReturnType<typeof open_pdf> | undefined;

process.on('message', async ({ page, bytes }: RecogniserJob) => {
  try {
    if (bytes) file = open_pdf(bytes);
    const document = await file?.promise;
    if (document) answer({ recognised: await recognise_page(document, page, engine) });
  } catch (error) {
    console.error(error);
    answer({ fault: 'damaged' });
  }
});
process.on('disconnect', () => process.exit());
process.on('unhandledRejection', (error) => console.error(error));
answer('ready');

function answer(value: RecogniserAnswer): void {
  process.send?.(value);
}
