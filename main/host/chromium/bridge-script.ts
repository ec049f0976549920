import { fileURLToPath } from 'node:url';

/** The bridge as one script that runs before every page. */
export async function bundle_bridge(): Promise<string> {
  // Loaded here, while the browser starts.
  const { build } = await import('rolldown');
  const { output } = await build({
    input: fileURLToPath(new URL('../../../bridge/chromium.ts', import.meta.url)),
    output: { format: 'iife' },
    write: false,
  });
  return output[0].code;
}
