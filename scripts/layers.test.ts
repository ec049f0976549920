import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import layers from './layers.json' with { type: 'json' };

/** A room of the code; the rooms of the page stand in the order in which they may import each other. */
type Room = {
  room: string;
  folders?: string[];
  /** Folders that stand after the room's own files. */
  folders_last?: string[];
  never?: string[];
  only_modules?: string[];
  packages?: string[];
  may_import?: string[];
  /** Tooling that runs inside a browser may import any layer of the page. */
  may_import_page?: boolean;
};

const ROOT = dirname(dirname(fileURLToPath(import.meta.url)));
const PAGE: Room[] = layers.page;
const ROOMS: Room[] = [...PAGE, ...layers.beside];
const IMPORT = /(?:\bfrom\s*|\bimport\s*\(?\s*)'([^'\s]+)'/g;

function source_files(): string[] {
  return ['bridge', 'contract', 'renderer', 'main', 'backend', 'e2e'].flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
      .map((name) => join(folder, name).replaceAll('\\', '/'))
      .filter((path) => /(?<!\.d|\.test)\.tsx?$/.test(path)),
  );
}

/** The innermost room that holds a file. */
function room_of(path: string): Room | undefined {
  return ROOMS.filter(({ room }) => path.startsWith(`${room}/`)).sort((a, b) => b.room.length - a.room.length)[0];
}

/** Where a file stands inside its room: folders in their order, then the room's own files. */
function rank_inside({ room, folders = [], folders_last = [] }: Room, path: string): number {
  const folder = path.slice(room.length + 1).split('/')[0] ?? '';
  if (folders.includes(folder)) return folders.indexOf(folder);
  return folders.length + 1 + folders_last.indexOf(folder);
}

function fault_of(path: string, imported: string): string | undefined {
  const from = room_of(path);
  if (!from) return 'stands in no room';
  const is_file = /^[.#]/.test(imported);
  if (!is_file) {
    return from.packages && !from.packages.some((name) => imported === name || imported.startsWith(`${name}/`))
      ? `may not import the package ${imported}`
      : undefined;
  }
  const target = imported.startsWith('#') ? imported.slice(1) : relative(ROOT, join(ROOT, dirname(path), imported));
  const to = room_of(target);
  if (!to) return target.endsWith('.json') || target.endsWith('.css') ? undefined : `imports ${target}, in no room`;
  if (to === from) {
    return rank_inside(to, target) > rank_inside(from, path) ? `imports the later folder of ${target}` : undefined;
  }
  if (from.may_import_page && PAGE.includes(to)) return undefined;
  if (from.may_import) return from.may_import.includes(to.room) ? undefined : `may not import ${target}`;
  if (PAGE.indexOf(to) === -1 || PAGE.indexOf(to) > PAGE.indexOf(from)) return `imports the later room of ${target}`;
  const is_other_module = from.only_modules && to.room.startsWith('renderer/modules/');
  const forbidden = from.never?.includes(to.room) || (is_other_module && !from.only_modules?.includes(to.room));
  return forbidden ? `may not import ${target}` : undefined;
}

test('every file imports only from its own folder and from the rooms before it', () => {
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
  ['renderer/ui/button.tsx', '#renderer/app/backend/client.ts', 'imports the later room'],
  ['renderer/core/views/table/table-view.tsx', '../host/view-widget.tsx', 'imports the later folder'],
  ['renderer/app/backend/client.ts', '#renderer/ui/button.tsx', 'may not import'],
  ['contract/kit/text.ts', 'react', 'may not import the package'],
  ['renderer/app/root/routes.tsx', '#e2e/component/test-firm.ts', 'imports the later room'],
  ['main/start.ts', '#renderer/i18n/locale.ts', 'may not import'],
  ['renderer/showcase/pages/chips-page.tsx', '../gallery.tsx', undefined],
  ['renderer/manifest/runtime/module-flags.ts', '#renderer/app/clients/team.ts', undefined],
])('%s importing %s: %s', (path, imported, fault) => {
  if (fault) expect(fault_of(path, imported)).toContain(fault);
  else expect(fault_of(path, imported)).toBeUndefined();
});
