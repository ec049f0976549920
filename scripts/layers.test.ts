/*
 * Reads the application's sources as text, pulls out the imported paths and checks them against
 * the layers described in `layers.json`. Each path is matched to its innermost layer; then the
 * layer's own lists, or else its place in the page's order, decide whether the import is allowed.
 * The second test gives pairs of paths to the same function, which compares paths and opens no
 * files.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import layers from './layers.json' with { type: 'json' };

/** A layer of the code; the layers of the page are listed in the order in which they may import each other. */
type Layer = {
  layer: string;
  folders?: string[];
  /** Folders that come after the layer's own files. */
  folders_last?: string[];
  never?: string[];
  /**
   * Limits only imports from `renderer/modules/`; other targets just follow the order and `never`.
   */
  only_modules?: string[];
  packages?: string[];
  /**
   * When given, this list replaces the order and `never` for imports from other layers.
   */
  may_import?: string[];
  /** Tooling that runs inside a browser may import any layer of the page. */
  may_import_page?: boolean;
};

const ROOT = dirname(dirname(fileURLToPath(import.meta.url)));
const PAGE: Layer[] = layers.page;
const LAYERS: Layer[] = [...PAGE, ...layers.beside];
/**
 * Takes `from '…'`, `import '…'` and `import('…')`, in single quotes and without spaces in the
 * path.
 */
const IMPORT = /(?:\bfrom\s*|\bimport\s*\(?\s*)'([^'\s]+)'/g;

function source_files(): string[] {
  return ['bridge', 'contract', 'renderer', 'main', 'backend', 'e2e'].flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
      .map((name) => join(folder, name).replaceAll('\\', '/'))
      .filter((path) => /(?<!\.d|\.test)\.tsx?$/.test(path)),
  );
}

/** The innermost layer that holds a file. */
function layer_of(path: string): Layer | undefined {
  // The slash keeps `renderer/ui` from claiming a file of `renderer/ui-kit`; the longest match
  // wins over the layers around it.
  return LAYERS.filter(({ layer }) => path.startsWith(`${layer}/`)).sort((a, b) => b.layer.length - a.layer.length)[0];
}

/** A file's rank inside its layer: folders in their order, then the layer's own files. */
function rank_inside({ layer, folders = [], folders_last = [] }: Layer, path: string): number {
  const folder = path.slice(layer.length + 1).split('/')[0] ?? '';
  if (folders.includes(folder)) return folders.indexOf(folder);
  // With two `folders`, a file of the layer itself ranks 2, since `indexOf` gives -1, and the
  // first of `folders_last` ranks 3. A folder in neither list ranks like the layer's own files.
  return folders.length + 1 + folders_last.indexOf(folder);
}

function fault_of(path: string, imported: string): string | undefined {
  const from = layer_of(path);
  if (!from) return 'is in no layer';
  const is_file = /^[.#]/.test(imported);
  if (!is_file) {
    // Without a `packages` list any package passes; the slash lets `react` cover
    // `react/jsx-runtime` but not `react-dom`.
    return from.packages && !from.packages.some((name) => imported === name || imported.startsWith(`${name}/`))
      ? `may not import the package ${imported}`
      : undefined;
  }
  // From `renderer/core/views/table/table-view.tsx`, `../host/view-widget.tsx` becomes
  // `renderer/core/views/host/view-widget.tsx`, so that both kinds of import start at the root.
  const target = imported.startsWith('#') ? imported.slice(1) : relative(ROOT, join(ROOT, dirname(path), imported));
  const to = layer_of(target);
  if (!to) return target.endsWith('.json') || target.endsWith('.css') ? undefined : `imports ${target}, in no layer`;
  if (to === from) {
    // Equal ranks pass, so files of one folder may import each other.
    return rank_inside(to, target) > rank_inside(from, path) ? `imports the later folder of ${target}` : undefined;
  }
  if (from.may_import_page && PAGE.includes(to)) return undefined;
  if (from.may_import) return from.may_import.includes(to.layer) ? undefined : `may not import ${target}`;
  // Layers beside the page have index -1: a page layer that gets here can't import them, and one
  // of them that gets here can import no other layer.
  if (PAGE.indexOf(to) === -1 || PAGE.indexOf(to) > PAGE.indexOf(from)) return `imports the later layer of ${target}`;
  const is_other_module = from.only_modules && to.layer.startsWith('renderer/modules/');
  const forbidden = from.never?.includes(to.layer) || (is_other_module && !from.only_modules?.includes(to.layer));
  return forbidden ? `may not import ${target}` : undefined;
}

test('every file imports only from its own folder and from the layers before it', () => {
  const faults = source_files().flatMap((path) => {
    const text = readFileSync(join(ROOT, path), 'utf8');
    return [...text.matchAll(IMPORT)].flatMap(([, imported]) => {
      const fault = fault_of(path, imported ?? '');
      return fault ? [`${path} ${fault}`] : [];
    });
  });
  expect(faults).toEqual([]);
});

test.each([
  ['renderer/ui/button.tsx', '#renderer/app/backend/client.ts', 'imports the later layer'],
  ['renderer/core/views/table/table-view.tsx', '../host/view-widget.tsx', 'imports the later folder'],
  ['renderer/app/backend/client.ts', '#renderer/ui/button.tsx', 'may not import'],
  ['contract/kit/text.ts', 'react', 'may not import the package'],
  ['renderer/app/root/routes.tsx', '#e2e/component/test-firm.ts', 'imports the later layer'],
  ['main/start.ts', '#renderer/i18n/locale.ts', 'may not import'],
  ['renderer/showcase/pages/chips-page.tsx', '../gallery.tsx', undefined],
  ['renderer/manifest/runtime/module-flags.ts', '#renderer/app/clients/team.ts', undefined],
])('%s importing %s: %s', (path, imported, fault) => {
  if (fault) expect(fault_of(path, imported)).toContain(fault);
  else expect(fault_of(path, imported)).toBeUndefined();
});
