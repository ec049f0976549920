import { type ReactNode, useId, useState } from 'react';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import {
  SHEET_GRID_CLASSES,
  SHEET_GRID_TRUNCATED_CLASSES,
  SHEET_SECTION_LABEL_CLASSES,
  SheetRow,
} from '#renderer/core/views/cells/sheet-row.tsx';
import { project_field_value, resolve_descriptor_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import { column_icon } from '#renderer/core/views/model/field-families.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import {
  attach_cell_provenance,
  type CellOrigin,
  cell_provenance_key,
  reconcile_cell_origin,
} from './cell-provenance.ts';
import { CellProvenanceGroup, CellProvenanceLine } from './cell-provenance-line.tsx';
import { is_blank_title, type MetaSubSectionSpec } from './sheet-sections.ts';

/** Types whose value is shown under the label instead of beside it. */
export const STACKED_FIELD_TYPES: readonly FieldType[] = ['uuid', 'identifiant', 'text_multiline'];

/**
 * Its result goes back to the cell: false, `{ ok: false }` or a rejection makes the cell keep what was typed. `seen` is the
 * single value that the editor was opened with.
 */
export type FieldCommit = (key: string, value: unknown, seen?: unknown) => unknown;

export type MetaFieldListProps = {
  /** The table whose provenance declaration applies to the descriptors. */
  cell_table?: string;
  /** By `cell_provenance_key`. */
  cell_origins?: ReadonlyMap<string, CellOrigin>;
  record_key?: string;
  descriptors?: readonly FieldDescriptor[];
  row?: Row;
  /** Without it the list is read-only. */
  onCommit?: FieldCommit;
  stackedKeys?: readonly string[];
  children?: ReactNode;
};

/** The fields of one record as a definition list, each with the origin of its value. */
export function MetaFieldList(props: MetaFieldListProps) {
  const {
    cell_table,
    cell_origins,
    record_key,
    descriptors = [],
    row = {},
    onCommit,
    stackedKeys = [],
    children,
  } = props;
  const fields = cell_table === undefined ? descriptors : attach_cell_provenance(cell_table, descriptors);
  return (
    <CellProvenanceGroup>
      <dl data-slot="meta-field-list" className={SHEET_GRID_CLASSES}>
        {fields.map((field) => {
          const value = project_field_value(field, row);
          const stacked = STACKED_FIELD_TYPES.includes(field.type) || stackedKeys.includes(field.key);
          return (
            // Keyed by record too, so that an open editor never writes into the next record.
            <MetaRow
              key={`${record_key}:${field.key}`}
              label={field.label}
              icone={column_icon(field)}
              stacked={stacked}
              control
            >
              <FieldCell
                place="inspector"
                descriptor={resolve_descriptor_for_row(field, row)}
                value={value}
                onCommit={onCommit && ((next, seen) => onCommit(field.key, next, seen))}
              />
              <CellProvenanceLine origin={field_origin(cell_origins, field, record_key, value)} />
            </MetaRow>
          );
        })}
        {has_renderable_content(children) && (
          <SheetRow semantique="definition" data-slot="meta-field-list-extra" className="py-1 empty:hidden">
            {children}
          </SheetRow>
        )}
      </dl>
    </CellProvenanceGroup>
  );
}

/** The origin of the value that a traced field shows. */
export function field_origin(
  origins: ReadonlyMap<string, CellOrigin> | undefined,
  field: FieldDescriptor | undefined,
  row_id: string | undefined,
  shown: unknown,
): CellOrigin | undefined {
  if (!field?.cell_provenance || !row_id) return undefined;
  const origin = origins?.get(cell_provenance_key({ ...field.cell_provenance, row_id }));
  return origin && reconcile_cell_origin(origin, shown);
}

export type CreationFieldListProps = Pick<MetaFieldListProps, 'descriptors' | 'row' | 'onCommit' | 'children'> & {
  /** The children follow this field instead of ending the list. */
  childrenAfterField?: string;
  libellesTronques?: boolean;
  /** By key: shown after the input. */
  suffixes?: Readonly<Record<string, ReactNode>>;
};

/** The fields of a record to create, as labelled inputs. */
export function CreationFieldList(props: CreationFieldListProps) {
  const { descriptors = [], childrenAfterField, libellesTronques = false, children } = props;
  const rows = descriptors.map((field) => <CreationRow key={`field:${field.key}`} {...props} field={field} />);
  if (has_renderable_content(children)) {
    const after = descriptors.findIndex(({ key }) => key === childrenAfterField);
    const orphan = (
      <SheetRow key="orphan" data-slot="meta-field-list-extra" className="py-1 empty:hidden">
        {children}
      </SheetRow>
    );
    rows.splice(after === -1 ? rows.length : after + 1, 0, orphan);
  }
  return <div className={libellesTronques ? SHEET_GRID_TRUNCATED_CLASSES : SHEET_GRID_CLASSES}>{rows}</div>;
}

function CreationRow({
  field,
  row = {},
  onCommit,
  libellesTronques,
  suffixes,
}: CreationFieldListProps & { field: FieldDescriptor }) {
  const id = `${useId()}-${field.key}`;
  // A sensitive field starts empty whatever the row holds, then shows in clear what the user types.
  const [typed, set_typed] = useState(false);
  const unmasked = { ...resolve_descriptor_for_row(field, row), sensible: false };
  const suffix = own_entry(suffixes, field.key);

  function commit(value: unknown) {
    set_typed(true);
    return onCommit?.(field.key, value);
  }

  const input = (
    <FieldCell
      id={id}
      place="form"
      descriptor={unmasked}
      value={project_field_value(typed ? unmasked : field, row)}
      describedBy={field.aide ? `${id}-aide` : undefined}
      onCommit={onCommit && commit}
    />
  );
  return (
    <SheetRow
      libelle={field.label}
      icone={column_icon(field)}
      htmlFor={id}
      requis={field.creation === 'requis'}
      aide={field.aide}
      tronque={libellesTronques}
    >
      {/* Always there: a suffix that appears must not remount the input under the user's fingers. */}
      <div className="flex min-w-0 items-center gap-2">
        {input}
        {has_renderable_content(suffix) && (
          <span data-slot="meta-row-suffix" className="flex shrink-0 items-center gap-1">
            {suffix}
          </span>
        )}
      </div>
    </SheetRow>
  );
}

export type MetaRowProps = {
  label: ReactNode;
  icone?: GlyphComponent | null;
  stacked?: boolean;
  /** The value is a control that styles itself. */
  control?: boolean;
  mono?: boolean;
  type?: FieldType;
  children?: ReactNode;
};

/** One row of a definition list on the sheet grid. */
export function MetaRow({ label, stacked = false, control = false, ...row }: MetaRowProps) {
  const className = control ? undefined : 'text-small text-text-primary wrap-anywhere';
  return (
    <SheetRow
      {...row}
      semantique="definition"
      data-slot="meta-row"
      libelle={label}
      empilee={stacked}
      className={className}
    />
  );
}

export function MetaSubSection({
  sous: { titre, contenu, icone, meta },
  slot,
}: {
  sous: MetaSubSectionSpec;
  slot: string;
}) {
  if (icone) {
    const libelle = is_blank_title(titre) ? undefined : titre;
    return (
      <dl data-slot={slot} className={SHEET_GRID_CLASSES}>
        <SheetRow
          semantique="definition"
          data-slot="meta-sub-valeur"
          libelle={libelle}
          icone={icone}
          meta={meta}
          empilee
        >
          {contenu}
        </SheetRow>
      </dl>
    );
  }
  return (
    <div data-slot={slot}>
      <div
        className={merge_classes(
          SHEET_SECTION_LABEL_CLASSES,
          '-mx-(--transposed-bleed) mb-0 flex min-h-(--row-h) items-center justify-between gap-2 border-b border-border-subtle px-(--transposed-gutter)',
        )}
      >
        <span className="min-w-0">{titre}</span>
        {has_renderable_content(meta) && <span className="shrink-0 tracking-normal normal-case">{meta}</span>}
      </div>
      {contenu}
    </div>
  );
}

/** Stands for an absent value. */
export function MetaPlaceholder({ children }: { children: ReactNode }) {
  return <span className="text-text-secondary italic">{children}</span>;
}
