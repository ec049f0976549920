import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import metadata from './package.json' with { type: 'json' };

/** Empty when the page and its back end share one origin, as with the local back end. */
const api_origin = process.env.ZELU_API_ORIGIN ?? '';
const public_key = process.env.ZELU_PUBLIC_KEY ?? 'zelu-local';
const mcp_address = process.env.ZELU_MCP_ADDRESS ?? '';

const unused_client_parts = fileURLToPath(new URL('./renderer/app/backend/unused-client-parts.ts', import.meta.url));

export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react(), tailwindcss(), page_policy(api_origin)],
  define: {
    __API_ORIGIN__: JSON.stringify(api_origin),
    __PUBLIC_KEY__: JSON.stringify(public_key),
    __MCP_ADDRESS__: JSON.stringify(mcp_address),
    __APP_VERSION__: JSON.stringify(metadata.version),
    // Zod's global settings. The page's content security policy forbids `eval`, which Zod would use to compile schemas.
    'globalThis.__zod_globalConfig': JSON.stringify({ jitless: true }),
  },
  resolve: {
    alias: {
      // The page uses neither package; leaving them out saves 22 kB at start-up.
      '@supabase/realtime-js': unused_client_parts,
      '@supabase/storage-js': unused_client_parts,
    },
  },
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    // The content security policy forbids fonts and images inlined in the stylesheet.
    assetsInlineLimit: 0,
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            { name: 'react', test: /node_modules\/(react|react-dom|scheduler)\// },
            { name: 'supabase', test: /node_modules\/@supabase\// },
            { name: 'zod', test: /node_modules\/zod\// },
          ],
        },
      },
    },
  },
});

/** The page may reach its own files and the back end, nothing else. */
function page_policy(origin: string): Plugin {
  const api = origin ? ` ${new URL(origin).origin}` : '';
  const policy = [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data:",
    `frame-src 'self' blob:${api}`,
    `object-src 'self' blob:${api}`,
    `connect-src 'self'${api}`,
  ].join('; ');
  return { name: 'page-policy', transformIndexHtml: (html) => html.replace('%PAGE_POLICY%', policy) };
}
