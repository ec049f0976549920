/*
 * Declares what the views menu receives, in two layers: display settings, and on top of them the
 * saved views with their actions and error texts. These props are all optional, so a host passes
 * the ones that it supports and the menu has to cope with the absence of any of them.
 */
import type { ReactNode } from 'react';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import type { ViewRef } from '#renderer/manifest/runtime/object-actions.ts';
import type { ColumnMenuEntry } from '../model/family-columns.ts';
import type { TableDisplay, ViewSettings } from '../model/types.ts';
import type { SavedViewDescriptor, SavedViewScope } from '../saved/saved-views.ts';
import type { ExportFormat } from './view-export.ts';

/**
 * Unlike the props around it, this group has no optional member: a host gives the columns, the
 * hidden keys and the handler together or leaves the group out.
 */
export type ColumnIcons = {
  columns: readonly ColumnMenuEntry[];
  hiddenKeys: readonly string[];
  onChange: (hidden_keys: readonly string[]) => void;
};

/** The part of the views menu that needs no saved views. A null value follows the application's setting. */
export type ViewDisplayProps = {
  settings?: ViewSettings;
  onSettingsChange?: (settings: ViewSettings) => void;
  /**
   * Null and undefined differ here: null is a setting in its own right, whereas undefined means
   * that the host passed none.
   */
  tableDisplay?: TableDisplay | null;
  onTableDisplayChange?: (display: TableDisplay | null) => void;
  columnIcons?: ColumnIcons;
  onOpenAppearance?: () => void;
  onExport?: (format: ExportFormat) => void;
};

export type TemplateLibraryProps = ViewDisplayProps & {
  view_ref?: ViewRef;
  views?: readonly SavedViewDescriptor[];
  activeViewId?: string | null;
  /** The current configuration differs from the active view's. */
  isDirty?: boolean;
  canCreateTenant?: boolean;
  note?: ReactNode;
  isLoading?: boolean;
  isError?: boolean;
  errorMessage?: string;
  onApply?: (view: SavedViewDescriptor) => void;
  /** Without it the menu lists no views. */
  onSaveCurrent?: (scope: SavedViewScope, name: string, marks: RequestMarks) => Promise<unknown>;
  saveError?: string;
  /**
   * Returns a promise, as saving does, so the menu can wait for the outcome. Deleting returns
   * nothing, and its error text comes in through deleteError.
   */
  onRenameView?: (id: string, name: string, seen: string) => Promise<unknown>;
  renameError?: string;
  onSaveChanges?: () => void;
  onRevertChanges?: () => void;
  updateError?: string;
  onDeleteView?: (id: string) => void;
  deleteError?: string;
  onOpenLibrary?: () => void;
};
