/*
 * Shows and edits, table by table, how many values of one vocabulary a record may carry. The
 * editable cell is described by a projection, whose writer names the required role, the reason for
 * a lock and the inputs to send. A row reads the role, the cap and, where a reader exists, the
 * number of records above the cap. An edit passes the check, then save, then refresh, which
 * updates the cached cap and has the dependent queries read again.
 */
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import {
  classification_excess_reader,
  classification_limits_rights_message,
  save_vocabulary_cap,
} from '#renderer/app/clients/classification-limits.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { classification_kind_of, rows_of_universal_classification } from '#renderer/manifest/classification-lookups.ts';
import { get_projection, projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { classification_type_label } from '#renderer/manifest/runtime/classification-labels.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import type { UniversalClassificationKind } from '#renderer/manifest/types/classification-kinds.ts';
import type { ProjectionWriter } from '#renderer/manifest/types/projection.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useVocabularyCap, validate_cap_input } from './assignments/vocabulary-caps.ts';
import { type ClassificationDeclaration, useClassificationDeclarations } from './classification-declarations.ts';

/** Tables describe their caps in French only. */
const CAP_HELP_EN = 'The greatest number that one record of this table can receive.';
const PROJECTION_ID = 'classification_cap_record';

/**
 * Both text sets have the same three keys, so a row picks one set by kind and uses it without
 * further cases.
 */
const CATEGORY_TEXTS = {
  caption: 'settings.declared_cap.count_categories',
  one: 'settings.declared_cap.category',
  many: 'settings.declared_cap.categories',
} as const;
const TAG_TEXTS = {
  caption: 'settings.declared_cap.count_tags',
  one: 'settings.declared_cap.tag',
  many: 'settings.declared_cap.tags',
} as const;

/** The caps of one vocabulary, one row for each table of an active module that carries it. */
export function DeclaredCaps({ kind, heading }: { kind: UniversalClassificationKind; heading: string }) {
  const heading_id = useId();
  const { isActive } = useModules();
  // The declarations cover the whole manifest, inactive modules included, so this filter is what
  // keeps the tables of a switched-off module out of the list.
  const declarations = rows_of_universal_classification(kind, useClassificationDeclarations()).filter(({ module_id }) =>
    isActive(module_id),
  );
  // Stands after the hooks, which must run on every render, and avoids a heading with no rows
  // below it.
  if (declarations.length === 0) return null;
  return (
    <div data-slot="declared-caps" className="flex flex-col gap-2">
      <h4 id={heading_id} className="text-body font-semibold text-text-primary">
        {heading}
      </h4>
      {declarations.map((declaration) => (
        <DeclaredCapRow key={declaration.table_id} declaration={declaration} titre_id={heading_id} />
      ))}
    </div>
  );
}

type DeclaredCapRowProps = {
  declaration: ClassificationDeclaration;
  /** The id of the heading above the rows. */
  titre_id: string;
};

/** Shows the firm's cap for one table and vocabulary, and lets an administrator set it. */
export function DeclaredCapRow({ declaration, titre_id }: DeclaredCapRowProps) {
  const { table_id, plafond_max } = declaration;
  // Narrows the declared code to the contract's type. A code that the contract rejects throws
  // here, during rendering.
  const code = ClassificationKind.parse(declaration.code);
  const t = useTranslate();
  const label_id = useId();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const [refusal, set_refusal] = useState<string | null>(null);
  const [write_error, set_write_error] = useState<Error | null>(null);
  const [saving, set_saving] = useState(false);

  const role = useQuery(role_query(keys));
  const cap = useVocabularyCap(table_id, code);
  // A null reader means that excess cannot be counted for this table and vocabulary; the query
  // then stays idle and no warning is drawn.
  const read_excess = classification_excess_reader(table_id, code);
  // The count waits until a cap has been read, since an excess only has a meaning against a cap.
  const excess = useQuery({
    queryKey: keys.classementEnExces(table_id, code),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: read_excess ?? skipToken,
    enabled: read_excess !== null && cap.lu !== undefined,
  });

  const { module_id, writer, field_key } = cap_projection();
  const texts = classification_kind_of(code) === 'entree_libre' ? TAG_TEXTS : CATEGORY_TEXTS;
  const guard_reason = t(declared_key(writer.locked_reason_key));

  // The first reason that applies wins: a role known to be the wrong one, then the message about
  // the role query, then a failed read of the cap, then the cap's own lock. Undefined means that
  // the cell may be edited.
  function lock_reason(): string | undefined {
    // Tests isSuccess first, so that a role still loading is not reported as a wrong one.
    if (role.isSuccess && role.data !== writer.guard) return guard_reason;
    const rights = classification_limits_rights_message(role);
    if (rights) return rights;
    if (cap.error) return t('settings.declared_cap.read_locked');
    return cap.raisonVerrou;
  }
  const lock = lock_reason();

  // Only a cap of exactly 1 takes the singular unit; any other value, and a cap not read yet,
  // takes the plural. The caption names the table because it is the text that screen readers get
  // for the field.
  const fields = projection_column_descriptors(module_id, PROJECTION_ID).map((field) => ({
    ...field,
    label: t(texts.caption, { table: declaration.label }),
    numberUnit: t(cap.lu === 1 ? texts.one : texts.many),
    editable: lock === undefined,
    lockedReason: lock,
  }));

  // Tests the role again at the moment of input, independently of the lock: while role.data is not
  // the writer's guard, the value is refused before its bounds are looked at.
  const check = (_key: string, value: unknown): ProjectionInputCheck =>
    role.data === writer.guard
      ? validate_cap_input(value, plafond_max, classification_type_label(code))
      : { ok: false, motif: guard_reason };

  // The writer's inputs are found by key, while the row the user saw is indexed by field_key. Both
  // sides of the edit use p_valeur so that they can be compared: seeing 3 and entering 5 gives
  // seen 3 and changes 5. Without a seen row, the seen value is undefined.
  function save(inputs: Row, _field_key?: string, seen: Row = {}): Promise<number> {
    const input = (key: string) => writer_input(writer, inputs, key);
    const vocabulary = ClassificationKind.parse(input('code'));
    const edit = { seen: { p_valeur: seen[field_key] }, changes: { p_valeur: input(field_key) } };
    return replace_values(`cap ${table_id} ${code}`, edit, ({ p_valeur }, marks) =>
      save_vocabulary_cap(String(input('table_id')), vocabulary, Number(p_valeur), marks),
    );
  }

  // Receives what save resolved to.
  function refresh(saved: unknown): void {
    const cap_key = keys.plafondVocabulaire(table_id, code);
    // Query keys match by prefix, so this reaches every cached record classification of the table,
    // whichever record it belongs to.
    void client.invalidateQueries({ queryKey: [...keys.recordClassification.row, table_id] });
    // The saved number appears at once, before any reread. The invalidation must follow, because
    // setQueryData marks the entry as fresh again.
    client.setQueryData(cap_key, saved);
    void client.invalidateQueries({ queryKey: cap_key });
    // The count depends on the cap: lowering it from 5 to 3 can put records with 4 values in
    // excess.
    if (read_excess) void client.invalidateQueries({ queryKey: keys.classementEnExces(table_id, code) });
  }

  // Refusal, read error, write error and count error each have their own alert, so one does not
  // hide another. A conflict rereads only the cap, and a lock takes the place of the saving
  // notice.
  return (
    // biome-ignore lint/a11y/useSemanticElements: the group is named by two texts, which a legend cannot do
    <div
      role="group"
      aria-labelledby={`${titre_id} ${label_id}`}
      data-slot="declared-cap"
      className="flex flex-col gap-1"
    >
      <div className="flex flex-wrap items-center gap-x-3">
        <span id={label_id} className="w-64 max-w-full wrap-anywhere text-small font-medium text-text-primary">
          {declaration.label}
        </span>
        {/* The row's label stands for the field's caption, which only screen readers get. */}
        <div className="w-48 [--transposed-gutter:0px] [&_dd]:col-span-full [&_dt]:sr-only [&_[data-slot=meta-row]]:border-0">
          <MetaLigneHorsGraphe
            module_id={module_id}
            projection_id={PROJECTION_ID}
            record_key={`${table_id}:${code}`}
            champs={fields}
            row={{ [field_key]: cap.lu ?? null }}
            writer_context={{ table_id, code }}
            writer_adapters={{ set_plafond_vocabulaire: save }}
            valider_saisie={check}
            on_refus={set_refusal}
            on_erreur={set_write_error}
            on_en_cours={set_saving}
            on_ecriture={refresh}
            on_conflit={() => client.invalidateQueries({ queryKey: keys.plafondVocabulaire(table_id, code) })}
          />
        </div>
      </div>
      {(lock || saving) && (
        <p className="text-small text-text-secondary">{lock ?? t('settings.declared_cap.saving')}</p>
      )}
      <p className="text-small text-text-secondary">{localized({ fr: declaration.description, en: CAP_HELP_EN })}</p>
      <CapError slot="declared-cap-refusal" text={refusal} />
      <CapError slot="declared-cap-read-error" text={cap.error?.message} />
      <CapError slot="declared-cap-write-error" text={write_error?.message} />
      {excess.isSuccess && excess.data > 0 && (
        <InlineAlert tone="warning" slot="declared-cap-excess">
          {t('settings.declared_cap.excess_documents', { count: excess.data, axis: t(texts.many) })}
        </InlineAlert>
      )}
      <CapError slot="declared-cap-count-error" text={excess.isError ? t('settings.declared_cap.count_error') : null} />
    </div>
  );
}

/**
 * Draws nothing for null, undefined or an empty text, so callers can pass their state without
 * testing it.
 */
function CapError({ slot, text }: { slot: string; text: string | null | undefined }) {
  if (!text) return null;
  return (
    <InlineAlert tone="error" slot={slot}>
      {text}
    </InlineAlert>
  );
}

/**
 * Finds the owning module, the writer and the one input that the user fills, the first with from
 * equal to 'field'. A projection without a writer or such an input throws, since the row could
 * neither show nor save a cap.
 */
function cap_projection() {
  const module_id = projection_owner(PROJECTION_ID);
  const { writer } = get_projection(module_id, PROJECTION_ID);
  if (!writer) throw new Error('Écrivain du plafond absent.');
  const field = writer.inputs.find(({ from }) => from === 'field');
  if (!field) throw new Error('Champ du plafond absent.');
  return { module_id, writer, field_key: field.key };
}

/**
 * Translates a writer's key into the name under which the value was sent: for an input with key k
 * and name n, it reads inputs[n]. An undeclared key throws, but a declared one with no value
 * returns undefined.
 */
function writer_input(writer: ProjectionWriter, inputs: Row, key: string): unknown {
  const input = writer.inputs.find((candidate) => candidate.key === key);
  if (!input) throw new Error(`Entrée d'écrivain absente : ${key}`);
  return inputs[input.name];
}
