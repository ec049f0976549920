// Bundles the main process and its bridge into `dist/main`, from where Electron starts them.
import { fileURLToPath } from 'node:url';
import { build } from 'rolldown';

const from_root = (path: string) => fileURLToPath(new URL(`../../../${path}`, import.meta.url));

await Promise.all([
  build({
    input: from_root('main/host/electron/start.ts'),
    platform: 'node',
    external: ['electron'],
    // Fixed names, so that no file of an earlier build remains.
    output: { dir: from_root('dist/main'), format: 'esm', chunkFileNames: '[name].js' },
  }),
  // A sandboxed preload must be a single script without ES modules.
  build({
    input: from_root('bridge/electron.ts'),
    external: ['electron'],
    output: { file: from_root('dist/main/bridge.cjs'), format: 'cjs' },
  }),
]);
