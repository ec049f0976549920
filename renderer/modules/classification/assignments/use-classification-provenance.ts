import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { ClassificationValue } from '#contract/classification/assignments.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { PROVENANCE_ORIGIN_LABELS } from '#renderer/app/clients/classification-limits.ts';
import { TYPE_ENTREE_LIBRE, TYPE_HIERARCHIQUE } from '#renderer/app/clients/document-classifications.ts';
import { firm_directory_query, member_label } from '#renderer/app/clients/team.ts';
import { is_proposed_value, is_protected_value, listed_proposals } from '#renderer/app/clients/value-origin.ts';
import { useApprobationRelations } from '#renderer/core/views/cells/approval-context.ts';
import { format_date_pattern, to_local_datetime_input } from '#renderer/core/views/model/date-patterns.ts';
import type { DatePattern, FieldDescriptor, Row, ValueProvenance } from '#renderer/core/views/model/types.ts';
import { is_list, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { classification_decisions, classification_provenance_query } from './classification-decisions.ts';

/** By document id, then by vocabulary code, then by label. */
export type ClassificationProvenances = ReadonlyMap<string, Record<string, Record<string, ValueProvenance>>>;

const COLUMN_VOCABULARIES = { categories_primary: TYPE_HIERARCHIQUE, tags: TYPE_ENTREE_LIBRE };
/** Always the same map, because another one rebuilds the table's columns and redraws all its rows. */
const NO_PROVENANCES: ClassificationProvenances = new Map();

/**
 * The provenance of the visible documents' categories and tags, with the actions that approve or refuse proposed ones.
 */
export function useClassificationProvenance() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const { dateFormat } = useAppearanceOrDefaults();
  const announce_refusal = useApprobationRelations()?.annonce_refus;
  const [document_ids, set_document_ids] = useState<readonly string[]>([]);
  const [busy, set_busy] = useState(false);
  const [gesture_error, set_error] = useState<Error | null>(null);

  const role = useQuery(role_query(keys)).data;
  const may_decide = role === 'admin' || role === 'membre';
  const team = useQuery({ ...firm_directory_query(keys), enabled: role === 'admin' }).data;
  const read = useQuery({ ...classification_provenance_query(keys, document_ids), enabled: document_ids.length > 0 });

  useListOfSameAge(document_ids, read.data);

  const valeurs = useMemo<ClassificationProvenances>(() => {
    const host = { client, keys, document_ids, set_busy, set_error, announce_refusal };
    const { approve, refuse, lot } = classification_decisions(host);
    const emails = new Map(team?.members.map(({ user_id, email }) => [user_id, email]));
    const name_of = (user_id: string) => member_label(user_id, false, emails, t);

    const documents = new Map<string, Record<string, Record<string, ValueProvenance>>>();
    for (const value of read.data ?? []) {
      const { ressource, assignation_id, classement } = value;
      if (!ressource || !('document_id' in ressource) || !assignation_id || !value.provenance) continue;
      const assignment = { classement, assignation_id };
      const is_proposed = is_proposed_value(value);
      const provenance: ValueProvenance = {
        assignation_id,
        ids_en_bloc: [assignation_id],
        protegee: is_protected_value(value),
        detail: provenance_detail(value, name_of, dateFormat),
        ...(is_proposed && { proposee: true }),
        ...(busy && { occupe: true }),
        ...(is_proposed &&
          may_decide && {
            lot,
            approuver: (options) => approve(assignment, options),
            refuser: (options) => refuse(assignment, options),
          }),
      };
      const known = documents.get(ressource.document_id);
      const labels = { ...known?.[classement], [value.libelle]: provenance };
      documents.set(ressource.document_id, { ...known, [classement]: labels });
    }
    return documents.size > 0 ? documents : NO_PROVENANCES;
  }, [read.data, client, keys, document_ids, announce_refusal, team, dateFormat, busy, may_decide, t]);

  const onPageRowsChange = useCallback((ids: readonly string[]) => {
    set_document_ids((current) => (current.join() === ids.join() ? current : [...ids]));
  }, []);

  const enrichir = useCallback(
    (descriptor: FieldDescriptor): FieldDescriptor => {
      const code = own_entry(COLUMN_VOCABULARIES, descriptor.key);
      if (code === undefined) return descriptor;
      return {
        ...descriptor,
        provenance_valeurs_pour: (row) => {
          // A proposal that a colleague has just refused may be listed a moment longer, and must not look approved.
          const listed = listed_proposals(row, descriptor.key);
          const known = valeurs.get(String(row.id))?.[code];
          return known && listed ? { ...listed, ...known } : (known ?? listed);
        },
      };
    },
    [valeurs],
  );

  return { onPageRowsChange, enrichir, valeurs, erreur: gesture_error ?? read.error };
}

/** Reads the documents again if they still show labels that these newer values lack. */
function useListOfSameAge(document_ids: readonly string[], values: readonly ClassificationValue[] | undefined): void {
  const keys = useQueryKeys();
  const client = useQueryClient();
  useEffect(() => {
    // An edit on its way shows labels that nothing can have read yet.
    if (!values || client.isMutating() > 0) return;
    const queryKey = keys.documents.home('active');
    const label_of = (id: unknown, classement: string, libelle: unknown) => `${id} ${classement} ${libelle}`;
    const known = new Set(
      values.map(({ ressource, classement, libelle }) =>
        label_of(ressource && 'document_id' in ressource && ressource.document_id, classement, libelle),
      ),
    );
    const shows_more = (row: Row) =>
      document_ids.includes(String(row.id)) &&
      Object.entries(COLUMN_VOCABULARIES).some(([key, code]) => {
        const labels = row[key];
        return is_list(labels) && labels.some((label) => !known.has(label_of(row.id, code, label)));
      });
    if (client.getQueryData<readonly Row[]>(queryKey)?.some(shows_more)) {
      void client.invalidateQueries({ queryKey }, { cancelRefetch: false });
    }
  }, [document_ids, values, keys, client]);
}

function provenance_detail(value: ClassificationValue, name_of: (user_id: string) => string, pattern: DatePattern) {
  const { provenance = '', approuvee_par } = value;
  const approved_at = to_local_datetime_input(value.approuvee_le);
  const parts = [
    own_entry(PROVENANCE_ORIGIN_LABELS, provenance) ?? provenance,
    is_protected_value(value) && 'Protégée',
    approuvee_par && `Approuvée par ${name_of(approuvee_par)}`,
    approved_at && `Approuvée le ${format_date_pattern(approved_at, pattern)}`,
  ];
  return parts.filter(Boolean).join(' · ');
}
