import { useQuery } from '@tanstack/react-query';
import { useId, useMemo, useState } from 'react';
import { normalized_designation } from '#contract/directory/designations.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { ENTITY_SEARCH_MIN_CHARS } from '#renderer/core/entities/entity-search.ts';
import type { RelationAddInputs } from '#renderer/core/records/relations/relation-add-state.ts';
import {
  chosen_type_label,
  optimistic_relation_cells,
  relation_table_key,
} from '#renderer/core/records/relations/relation-cells.ts';
import type { RelationEntry } from '#renderer/core/records/relations/relation-chips.tsx';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import { relation_types_query } from '#renderer/core/records/relations/relation-reads.ts';
import { relation_tables_for_types } from '#renderer/core/records/relations/relation-rows.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { has_changes } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DIALOG_BODY_BLEED_CLASSES, Dialog } from '#renderer/ui/dialog.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { search_table_targets } from '../columns/relation-adder.ts';
import { creation_error_message } from './creation-checks.ts';
import { creation_payload, designation_key, with_edited_value } from './creation-fields.ts';
import { ExistingEntitiesNotice } from './existing-entities.tsx';
import { FormDialog } from './form-dialog.tsx';
import { type PendingRelation, pending_relation_key, usePendingRelations } from './pending-relations.ts';
import { type CreationFieldSources, useCreationFields } from './use-creation-fields.ts';
import { type CreationOutcomes, creation_note, useEntityCreation } from './use-entity-creation.ts';

export type GeneratedCreationFormProps = CreationFieldSources &
  CreationOutcomes & {
    /** The first of its natures is chosen at first. */
    table: { id: string; label: string; natures: readonly string[] };
    libelles_nature?: ReadonlyMap<string, string>;
  };

/** The tables that a new entity can be related to. */
export const ENTITY_TABLES = MANIFEST_TABLES.filter(table_has_natures);

const FIELDS_UNREADABLE = describe_message('generated.creation.value_list_unreadable');

/** Creates an entity, with the relations chosen beforehand. */
export function GeneratedCreationForm(props: GeneratedCreationFormProps) {
  const { table } = props;
  const t = useTranslate();
  const resolve = useResolveMessage();
  const [nature, set_nature] = useState(table.natures[0] ?? '');
  const [values, set_values] = useState<Row>({});
  const [error, set_error] = useState<string | MessageDescriptor | null>(null);
  const [faulty, set_faulty] = useState<{ key: string } | null>(null);
  const { fields, shown, defaults, loading, retry } = useCreationFields(props, nature, values);
  const pending = usePendingRelations();
  const relation_types = useQuery({
    ...relation_types_query(useQueryKeys(), [nature]),
    enabled: nature !== '',
  });
  const creation = useEntityCreation(props);
  const is_locked = creation.submitting || creation.created !== null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels follow the language
  const related = useMemo(() => {
    const tables = ENTITY_TABLES.map(({ id, labels, natures }) => ({
      id,
      label: localized(labels),
      natures,
    }));
    return { tables, fields: relation_table_descriptors(tables).map((field) => ({ ...field, defaultHidden: true })) };
  }, [t]);

  const entered = { ...defaults, ...values };
  const name_key = designation_key(shown);
  const name = name_key && typeof entered[name_key] === 'string' ? entered[name_key] : '';
  const searched = normalized_designation(values) ?? name;

  function choose_nature(chosen: string) {
    set_nature(chosen);
    set_values({});
    set_error(null);
    pending.vider();
  }

  function change(key: string, value: unknown) {
    // The error may be about the value that changes.
    if (has_changes({ [key]: value }, entered)) set_error(null);
    set_values((held) => with_edited_value(held, { [key]: value }, fields ?? [], defaults));
  }

  function submit() {
    if (is_locked || !fields) return;
    const checked = creation_payload(shown, entered);
    if (!checked.ok) {
      set_faulty(checked);
      return set_error(checked.error);
    }
    set_error(null);
    creation
      .create(nature, checked.payload, pending.relations)
      .catch((refusal: unknown) => set_error(creation_error_message(refusal, t, fields)));
  }

  function remove_relation({ table_id, cible_id, type }: RelationEntry) {
    for (const relation of pending.relations) {
      const is_meant = relation.table === table_id && relation.target_noeud_id === cible_id;
      if (is_meant && chosen_type_label(relation) === type) pending.retirer({ id: pending_relation_key(relation) });
    }
  }

  // Some natures have no relation at all with those of another table. When nobody can say which, the search will.
  const known_tables = relation_types.data && relation_tables_for_types(relation_types.data);
  const relation_tables = known_tables ?? (relation_types.isError ? related.tables : []);
  const relation_inputs: RelationAddInputs = {
    libelleLigne: name.trim() || table.label,
    tables: relation_tables,
    rechercher: (search, signal) =>
      search_table_targets({ ressource: table.id, nature_ligne: nature, ...search }, signal),
    ecrire: pending.ecrire,
    creationIndisponibleMotif: t('generated.creation.create_from_module'),
  };

  return (
    <FormDialog
      slot="creation-generee"
      title={t('generated.creation.title', { table: table.label })}
      busy={creation.submitting}
      loading={loading}
      has_input={creation.created === null && (has_changes(values, defaults) || pending.relations.length > 0)}
      faulty={faulty}
      onClose={creation.close}
      onSubmit={submit}
      alerts={<CreationAlerts creation={creation} error={error && resolve(error)} />}
      buttons={
        <>
          <Dialog.Close asChild>
            <Button type="button" variant="secondary">
              {t('generated.creation.cancel')}
            </Button>
          </Dialog.Close>
          <Button type="submit" variant="primary" disabled={is_locked || !fields || nature === ''}>
            {t(creation.submitting ? 'generated.creation.creating' : 'generated.creation.create')}
          </Button>
        </>
      }
    >
      {table.natures.length > 1 && (
        <NatureSelect
          natures={table.natures}
          labels={props.libelles_nature}
          value={nature}
          disabled={is_locked}
          onChange={choose_nature}
        />
      )}
      {retry && <ErrorState message={FIELDS_UNREADABLE} retry={retry} />}
      {fields && (
        <fieldset disabled={is_locked} className={`min-w-0 ${DIALOG_BODY_BLEED_CLASSES}`}>
          <MetaFieldGroups
            key={nature}
            regime="creation"
            typeDeTable="entites"
            filetHaut={false}
            descriptors={[...shown, ...related.fields]}
            row={{ ...entered, ...relation_values(pending.relations, t('generated.creation.unnamed')) }}
            onCommit={change}
            disabled={is_locked}
            relationAjout={is_locked || relation_tables.length === 0 ? undefined : relation_inputs}
            onRetirerRelation={remove_relation}
            childrenAfterField={name_key}
          >
            {searched.trim().length >= ENTITY_SEARCH_MIN_CHARS && (
              <ExistingEntitiesNotice designation={searched} nature={nature} />
            )}
          </MetaFieldGroups>
        </fieldset>
      )}
    </FormDialog>
  );
}

/** The pending relations as the relation columns of a row hold them. */
function relation_values(relations: readonly PendingRelation[], unnamed: string): Row {
  const cells = optimistic_relation_cells(relations, unnamed);
  const columns = ENTITY_TABLES.map(({ id }) => [
    relation_table_key(id),
    cells[id]?.map(({ libelle }) => libelle) ?? [],
  ]);
  return { ...Object.fromEntries(columns), relations_cellules: cells };
}

type NatureSelectProps = {
  natures: readonly string[];
  labels: ReadonlyMap<string, string> | undefined;
  value: string;
  disabled: boolean;
  onChange: (nature: string) => void;
};

function NatureSelect({ natures, labels, value, disabled, onChange }: NatureSelectProps) {
  const t = useTranslate();
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <Label.Root htmlFor={id}>{t('generated.fields.nature')}</Label.Root>
      <Select.Root value={value} disabled={disabled} onValueChange={onChange}>
        <Select.Trigger id={id}>
          <Select.Value />
        </Select.Trigger>
        <Select.Content>
          {natures.map((code) => (
            <Select.Item key={code} value={code}>
              {labels?.get(code) ?? code}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
    </div>
  );
}

function CreationAlerts({ creation, error }: { creation: ReturnType<typeof useEntityCreation>; error: string | null }) {
  const { created, failed, submitting, retry } = creation;
  const t = useTranslate();
  return (
    <>
      {created && (
        <InlineAlert tone="info" slot="creation-generee-resultat">
          {creation_note(created, t)}
        </InlineAlert>
      )}
      {failed.length > 0 && (
        <InlineAlert
          tone="error"
          slot="creation-generee-relations-echouees"
          action={
            <Button type="button" variant="secondary" size="sm" disabled={submitting} onClick={() => void retry()}>
              {t('generated.creation.retry')}
            </Button>
          }
        >
          <p>{t('generated.creation.partial_relations')}</p>
          <ul>
            {failed.map(({ relation, message }) => (
              <li key={pending_relation_key(relation)}>
                {`${relation.candidat.designation || t('generated.creation.unnamed')} — ${message}`}
              </li>
            ))}
          </ul>
        </InlineAlert>
      )}
      {error && (
        <InlineAlert tone="error" slot="creation-generee-erreur">
          {error}
        </InlineAlert>
      )}
    </>
  );
}
