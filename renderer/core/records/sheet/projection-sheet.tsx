/*
 * Draws the sheet of one projection row and lets hosts place single fields of it themselves.
 * `ProjectionSheet` works out from the projection's writers and the given callbacks which keys can
 * be written, then hands that to its own field list and, through a context, to each
 * `RecordSheetField` rendered inside it. Commits from both routes enter the same
 * `useProjectionWrites` queue. A write that needs consent comes back as `pending` and opens the
 * dialog, while refusals and errors go out through callbacks and return as the host's `refus` and
 * `erreur`.
 */
import { createContext, type ReactNode, useContext } from 'react';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import { find_field } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SlotHost } from '../slots/slot-host.tsx';
import type { RawSlotContext } from '../slots/slot-resolution.ts';
import { attach_cell_provenance, cell_provenance_targets, useCurrentCellProvenance } from './cell-provenance.ts';
import { CellProvenanceLine } from './cell-provenance-line.tsx';
import { MetaFieldGroups, type MetaFieldGroupsProps } from './field-groups.tsx';
import { type FieldCommit, field_origin, MetaFieldList } from './field-list.tsx';
import { checked_record_table } from './projection-checks.ts';
import { type ProjectionWriteProps, useProjectionWrites } from './use-projection-writes.ts';

export type MetaLigneHorsGrapheProps = ProjectionWriteProps & {
  record_key: string;
  /** Must agree with the projection. */
  table?: string;
  /** More members for the context of the record's panels. */
  panel_context?: RawSlotContext;
  /** The host shows the record's panels in the inspector, not under the sheet. */
  panels_in_inspector?: boolean;
  /**
   * The fields that the sheet draws itself. One without a writer is still shown, but read-only.
   */
  champs: readonly FieldDescriptor[];
  /** The fields whose origin is read; `champs` by default. */
  provenance_fields?: readonly FieldDescriptor[];
  permission_scope?: string;
  /**
   * Anything other than 'groups', undefined included, gives the flat list.
   */
  presentation?: 'flat' | 'groups';
  /**
   * Read only when `presentation` is 'groups'. The sheet's own field props are spread after these
   * and win on a shared name.
   */
  group_props?: MetaFieldGroupsProps;
  stacked_keys?: readonly string[];
  note?: ReactNode;
  /** The texts that the host made of what `on_refus` and `on_erreur` received. */
  refus?: ReactNode;
  erreur?: ReactNode;
};

export type RecordSheetHost = {
  /**
   * Whether the sheet accepts a commit for this key. It does not look at the descriptor's own
   * `editable`.
   */
  inscriptible: (key: string) => boolean;
  enregistrer: FieldCommit;
  origin: (key: string, shown: unknown) => ReactNode;
};

/**
 * The null default is what lets `RecordSheetField` notice that it was rendered outside a sheet.
 */
export const RecordSheetHostContext = createContext<RecordSheetHost | null>(null);

/** The sheet of one row of a declared projection. It writes through the projection's writers only. */
export function MetaLigneHorsGraphe(props: MetaLigneHorsGrapheProps) {
  // Keyed, so that a waiting write or confirmation stays with the record that it was made for.
  return <ProjectionSheet key={`${props.projection_id}:${props.record_key}`} {...props} />;
}

function ProjectionSheet(props: MetaLigneHorsGrapheProps) {
  // A host that places fields itself passes a wider `provenance_fields`, since `host.origin` looks
  // its fields up in that list and not in `champs`.
  const { module_id, projection_id, record_key, champs, provenance_fields = champs, row, note, refus, erreur } = props;
  useLocale();
  const projection = get_projection(module_id, projection_id);
  const { writer, field_writers, columns = [] } = projection;
  const table = checked_record_table(projection, props);

  // The five callbacks that editing requires. `on_conflit` is left out because the write queue can
  // do without it.
  const callbacks = [props.valider_saisie, props.on_refus, props.on_ecriture, props.on_erreur, props.on_en_cours];
  // A projection whose own writer is a process takes its context from the row. In the other cases
  // the host must give both context and adapters, because a write that is not a process throws
  // when it has no context.
  const has_writer_inputs = writer?.operation === 'process' || Boolean(props.writer_context && props.writer_adapters);
  const editing = Boolean(writer || field_writers) && callbacks.every(Boolean) && has_writer_inputs;
  // Without `field_writers` the single writer covers every key. With them a key needs an entry of
  // its own, and `hasOwn` keeps inherited names such as `toString` from passing as one.
  const has_writer = (key: string) => editing && (!field_writers || Object.hasOwn(field_writers, key));

  const traced = attach_cell_provenance(table ?? '', provenance_fields);
  // Origins are requested for this record alone, then shared by the field list and by
  // `host.origin`.
  const origins = useCurrentCellProvenance(cell_provenance_targets(traced, [record_key]), props.permission_scope);
  const { commit, pending, running, confirm, dismiss } = useProjectionWrites(props);

  const host: RecordSheetHost = {
    // With a single writer the key must also be a declared column, as a host may place any field.
    // With columns `a` and `b`, `c` is refused; once `field_writers` has an entry for `c`, it is
    // accepted without a column.
    inscriptible: (key) =>
      has_writer(key) && (field_writers !== undefined || columns.some((column) => column.key === key)),
    // Does nothing on a read-only sheet, so no write is queued even if a cell still calls it.
    enregistrer: (key, value, seen) => (editing ? commit(key, value, seen) : undefined),
    origin: (key, shown) => (
      <CellProvenanceLine origin={field_origin(origins, find_field(traced, key), record_key, shown)} />
    ),
  };
  // A field with a writer keeps its own `editable`, so a writer never opens a field that its
  // descriptor closes. The others are forced to false.
  const fields = {
    descriptors: attach_cell_provenance(table ?? '', champs).map((field) =>
      has_writer(field.key) ? field : { ...field, editable: false },
    ),
    cell_origins: origins,
    row,
    stackedKeys: props.stacked_keys,
    onCommit: editing ? commit : undefined,
  };

  // `panel_context` is spread last, so a member that it shares with the built-in context, such as
  // `entity_type`, replaces it. The dialog is keyed by the field of the waiting write, so the next
  // one in line for another field starts with a fresh dialog instead of inheriting a typed phrase.
  return (
    <RecordSheetHostContext value={host}>
      <div data-slot="meta-ligne-generee" className="flex min-w-0 flex-col gap-2">
        {props.presentation === 'groups' ? (
          <MetaFieldGroups {...props.group_props} {...fields} ficheId={record_key} />
        ) : (
          <MetaFieldList {...fields} record_key={record_key} />
        )}
        <SlotHost
          reference="shell.record_panel@1"
          module_id={module_id}
          consumer_id={module_id}
          include_panels={!props.panels_in_inspector}
          context={{
            entity_id: record_key,
            entity_type: projection_id,
            ...(table && { table }),
            ...props.panel_context,
          }}
        />
        {note && (
          <p role="note" className="px-(--transposed-gutter) text-small text-text-secondary">
            {note}
          </p>
        )}
        {(refus || erreur) && (
          // Stays in view when the field that failed is far above the end of a long sheet.
          <div className="sticky bottom-0 flex flex-col gap-2 px-(--transposed-gutter) pb-2">
            {refus && (
              <InlineAlert tone="error" slot="fiche-refus">
                {refus}
              </InlineAlert>
            )}
            {erreur && (
              <InlineAlert tone="error" slot="fiche-erreur">
                {erreur}
              </InlineAlert>
            )}
          </div>
        )}
        {pending && (
          <DestructiveConfirmDialog
            key={pending.key}
            open
            onOpenChange={dismiss}
            title={pending.confirmation.title}
            description={pending.confirmation.description}
            details={
              <>
                {pending.confirmation.details}
                {/* The dialog stays open after a failure and covers the sheet's own alert. */}
                {erreur && (
                  <InlineAlert tone="error" slot="fiche-confirmation-erreur">
                    {erreur}
                  </InlineAlert>
                )}
              </>
            }
            confirmLabel={pending.confirmation.confirm_label}
            confirmPhrase={pending.confirmation.confirm_phrase}
            confirmIcon={null}
            pending={running}
            onConfirm={confirm}
          />
        )}
      </div>
    </RecordSheetHostContext>
  );
}

export type RecordSheetFieldProps = {
  descriptor: FieldDescriptor;
  value: unknown;
  /** Only the origin line, for a value that the host draws itself. */
  origin_only?: boolean;
};

/** One field of the enclosing sheet, placed by its host. */
export function RecordSheetField({ descriptor, value, origin_only = false }: RecordSheetFieldProps) {
  const host = useContext(RecordSheetHostContext);
  // Fails at once rather than drawing a field whose commits would go nowhere.
  if (!host) throw new Error('Champ de fiche hors de son hôte déclaré.');
  // Decides two things together: a refused key loses both its `editable` flag and its commit
  // handler. An accepted one still follows its descriptor.
  const writable = host.inscriptible(descriptor.key);
  return (
    <>
      {!origin_only && (
        <FieldCell
          place="inspector"
          value={value}
          descriptor={writable ? descriptor : { ...descriptor, editable: false }}
          onCommit={writable ? (next, seen) => host.enregistrer(descriptor.key, next, seen) : undefined}
        />
      )}
      {host.origin(descriptor.key, value)}
    </>
  );
}
