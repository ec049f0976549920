/*
 * Checks by source text, without rendering anything, that screens with input fields ask before a
 * reload loses what was typed. The test collects the components that contain a field or form,
 * drops the guarded ones, and compares the rest with the two lists of exceptions. A second check
 * makes sure that the files named as holders are themselves guarded. Paths are relative to
 * `renderer`, and the tests must run from the folder above it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

/** What is typed there is a search, a filter or a proof of identity: nobody misses it after a reload. */
const NOTHING_TO_KEEP = [
  'app/session/accept-invite-page',
  'app/session/auth-card',
  'core/entities/entity-picker',
  'core/views/cells/live-input',
  'core/views/columns/columns-panel',
  'core/views/criteria/color-fill-picker',
  'core/views/criteria/picker-trigger',
  'core/views/host/toolbar-controls',
  'core/views/table/table-bars',
  'modules/classification/graph/graph-toolbar',
  'modules/seo/gate/coverage-plan-panel',
  'modules/seo/gate/gate-verdict-panel',
  'settings/mcp/copy-field',
  'shell/frame/search-trigger',
  'ui/destructive-confirm-dialog',
  'ui/input',
  'ui/menu-search',
];

/** Parts of a form, and the file that holds what is typed in them. */
const HELD_BY: Record<string, string> = {
  'core/views/cells/secret-cell': 'modules/processes/dialog/declared-process-dialog.tsx',
  'core/views/host/saved-views-block': 'core/views/host/template-library.tsx',
  'modules/classification/tag-merge-panel': 'modules/classification/use-tag-merge.ts',
  'modules/classification/tag-merge-queue': 'modules/classification/use-tag-merge-queue.ts',
  'modules/documentation/search/conversation-view': 'modules/documentation/search/question-draft.tsx',
  'modules/processes/dialog/declared-row-dialog': 'modules/processes/dialog/declared-process-dialog.tsx',
  'modules/processes/dialog/file-drop-input': 'modules/processes/dialog/declared-process-dialog.tsx',
  'modules/processes/dialog/import-assistant-layout': 'modules/processes/dialog/declared-process-dialog.tsx',
  'modules/processes/dialog/row-block': 'modules/processes/dialog/declared-process-dialog.tsx',
};

const source_of = (path: string) => readFileSync(`renderer/${path}`, 'utf8');
/**
 * The opening parenthesis makes a hook count only where it is called: an import alone is no guard.
 */
const is_guarded = (path: string) => /\b(?:useUnsavedInput|useCloseQuestion)\(|<FormDialog\b/.test(source_of(path));

test('every screen where something is typed is guarded against a reload, or is named here with the reason', () => {
  // Backslashes are turned into slashes first, since the filters and both lists use slashes.
  const with_fields = readdirSync('renderer', { recursive: true, encoding: 'utf8' })
    .map((path) => path.replaceAll('\\', '/'))
    .filter((path) => /(?<!\.test)\.tsx$/.test(path) && !path.startsWith('showcase/'))
    .filter((path) => /<(?:Input|Textarea|input|textarea|form)\b/.test(source_of(path)));
  const unguarded = with_fields.filter((path) => !is_guarded(path)).map((path) => path.replace('.tsx', ''));
  // The match is exact both ways: a new unguarded screen fails, and so does an entry whose file
  // has since gained a guard or lost its fields.
  expect(unguarded.sort()).toEqual([...NOTHING_TO_KEEP, ...Object.keys(HELD_BY)].sort());
  // Holders keep their extension because their source is read, and some are plain `.ts` hooks.
  expect(Object.values(HELD_BY).filter((path) => !is_guarded(path))).toEqual([]);
});
