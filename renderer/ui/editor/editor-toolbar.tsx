import type { ChainedCommands, Editor } from '@tiptap/core';
import { Selection } from '@tiptap/pm/state';
import { cellAround } from '@tiptap/pm/tables';
import { useEditorState } from '@tiptap/react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '../button.tsx';
import { merge_classes } from '../merge-classes.ts';

type Tool = {
  label: TextKey;
  aria_label: TextKey;
  /** The node or mark that makes the button look pressed; omitted for a plain action. */
  active?: [name: string, attributes?: { level: number }];
  run: (commands: ChainedCommands) => ChainedCommands;
};

const HEADINGS = [
  { level: 1, label: 'core.editor.heading_1', aria_label: 'core.editor.heading_1_label' },
  { level: 2, label: 'core.editor.heading_2', aria_label: 'core.editor.heading_2_label' },
  { level: 3, label: 'core.editor.heading_3', aria_label: 'core.editor.heading_3_label' },
] as const;

const TOOLS: Tool[] = [
  {
    label: 'core.editor.bold',
    aria_label: 'core.editor.bold',
    active: ['bold'],
    run: (commands) => commands.toggleBold(),
  },
  {
    label: 'core.editor.italic',
    aria_label: 'core.editor.italic',
    active: ['italic'],
    run: (commands) => commands.toggleItalic(),
  },
  ...HEADINGS.map(
    ({ level, ...labels }): Tool => ({
      ...labels,
      active: ['heading', { level }],
      run: (commands) => commands.toggleHeading({ level }),
    }),
  ),
  {
    label: 'core.editor.list',
    aria_label: 'core.editor.bullet_list',
    active: ['bulletList'],
    run: (commands) => commands.toggleBulletList(),
  },
  {
    label: 'core.editor.ordered_list',
    aria_label: 'core.editor.ordered_list',
    active: ['orderedList'],
    run: (commands) => commands.toggleOrderedList(),
  },
  {
    label: 'core.editor.quote',
    aria_label: 'core.editor.quote',
    active: ['blockquote'],
    run: (commands) => commands.toggleBlockquote(),
  },
  {
    label: 'core.editor.table',
    aria_label: 'core.editor.insert_table',
    run: (commands) => leave_selection(commands).insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
  },
];

/** Inserts a new table after the selection or the current table, so that it replaces no text and splits no table. */
function leave_selection(commands: ChainedCommands): ChainedCommands {
  return commands.command(({ tr }) => {
    const { $to } = tr.selection;
    const cell = cellAround($to);
    const start = cell ? tr.doc.resolve(cell.after(cell.depth - 1)) : $to;
    tr.setSelection(Selection.findFrom(start, 1, true) ?? Selection.near(start, -1));
    return true;
  });
}

export function EditorToolbar({ editor, disabled }: { editor: Editor; disabled: boolean }) {
  const t = useTranslate();
  const active = useEditorState({
    editor,
    selector: () => TOOLS.map((tool) => !!tool.active && editor.isActive(...tool.active)),
  });

  return (
    <div
      role="toolbar"
      aria-label={t('core.editor.formatting')}
      aria-orientation="horizontal"
      className="flex flex-wrap gap-1"
    >
      {TOOLS.map((tool, index) => (
        <EditorToolbarButton
          key={tool.aria_label}
          label={t(tool.label)}
          ariaLabel={t(tool.aria_label)}
          active={active[index] ?? false}
          disabled={disabled}
          isAction={!tool.active}
          onClick={() => tool.run(editor.chain().focus()).run()}
        />
      ))}
    </div>
  );
}

type EditorToolbarButtonProps = {
  label: string;
  ariaLabel: string;
  active: boolean;
  disabled: boolean;
  onClick: () => void;
  /** Acts once instead of switching something on and off. */
  isAction?: boolean;
};

function EditorToolbarButton({
  label,
  ariaLabel,
  active,
  disabled,
  onClick,
  isAction = false,
}: EditorToolbarButtonProps) {
  return (
    <Button
      variant="tertiary"
      size="sm"
      aria-label={ariaLabel}
      aria-pressed={isAction ? undefined : active}
      disabled={disabled}
      className={merge_classes(!isAction && active && 'bg-accent-subtle text-accent')}
      onClick={onClick}
    >
      {label}
    </Button>
  );
}
