-- Pending and approved proposals of all kinds, one row each. `approvable_code` names the source table. The view
-- respects the caller's row-level security. Labels come from subqueries, so that counting and sorting don't compute
-- them. What is inferred outside any run comes from an external assistant ("mcp"), and so does every record to approve.
drop view if exists v_approbations;
create view v_approbations with (security_invoker = true) as
  select company_id,
    coalesce(
      (select module_id from types_entites join noeuds on type_id = types_entites.id where noeuds.id = noeud_id),
      'notebook'
    ) as module,
    'classification_assignment' as kind, approvable_code, id as object_id, null::uuid as actor,
    case when provenance = 'inferee' and run_id is null then 'mcp' else provenance end as provenance, occurred_at,
    status, coalesce(noeud_id, ligne_id) as subject_id, run_id, libelle as proposed_label,
    coalesce(
      (select label from noeuds where noeuds.id = noeud_id),
      (select label from declared_tables join table_rows on table_id = declared_tables.id where table_rows.id = ligne_id)
    ) as target_label,
    false as is_for_admins, false as retain_equivalence_choice
  from (
    select 'classement_categories' as approvable_code, id, company_id, noeud_id, ligne_id, libelle, provenance, run_id,
      created_at as occurred_at, 'proposed' as status
    from classement_categories where recu_id is null and approbation is null and provenance <> 'manuelle'
    union all
      select 'classement_etiquettes', id, company_id, noeud_id, ligne_id, libelle, provenance, run_id, created_at, 'proposed'
      from classement_etiquettes where recu_id is null and approbation is null and provenance <> 'manuelle'
    union all
      select 'classement_categories', id, company_id, noeud_id, ligne_id, libelle, provenance, run_id, approuvee_le, 'approved'
      from classement_categories where recu_id is null and approbation = 'humaine'
    union all
      select 'classement_etiquettes', id, company_id, noeud_id, ligne_id, libelle, provenance, run_id, approuvee_le, 'approved'
      from classement_etiquettes where recu_id is null and approbation = 'humaine'
  ) as classement
  where not exists (select from noeuds where noeuds.id = noeud_id and deleted_at is not null)
    and not exists (
      select from table_rows join declared_tables on declared_tables.id = table_id
      where table_rows.id = ligne_id and coalesce(table_rows.deleted_at, declared_tables.deleted_at) is not null
    )

  union all
  select company_id, coalesce(
      (select module_id from types_relations where types_relations.id = type_id),
      (select module_id from types_entites join noeuds on type_id = types_entites.id where noeuds.id = source_id)
    ),
    'relationship', 'relations', id, created_by,
    case when provenance = 'inferee' and run_id is null then 'mcp' else provenance end,
    coalesce(approved_at, created_at), status, source_id, run_id,
    (select left(label, 200) from noeuds where noeuds.id = source_id) || ' · '
      || (select label_forward from types_relations where types_relations.id = type_id),
    (select label from noeuds where noeuds.id = target_id), false, false
  from relations
  where recu_id is null and date_fin is null and provenance <> 'manuelle'
    and not exists (select from noeuds where noeuds.id = source_id and deleted_at is not null)
    and not exists (select from noeuds where noeuds.id = target_id and deleted_at is not null)

  union all
  select company_id, (select module_id from types_entites where types_entites.id = type_id), 'entity', 'noeuds', id,
    created_by, 'mcp', created_at, 'proposed', id, null, label,
    (select labels ->> 'fr' from types_entites where types_entites.id = type_id), false, false
  from noeuds where statut = 'candidate' and deleted_at is null

  union all
  select alias.company_id, 'settings', 'tag_equivalence', 'etiquettes_equivalences', alias.id, null,
    case alias.origine when 'ia' then 'inferee' else 'personne' end,
    case statut when 'proposee' then alias.created_at else alias.updated_at end,
    case statut when 'proposee' then 'proposed' else 'approved' end,
    etiquette_id, run_id, alias, etiquettes.label, true, false
  from etiquettes_equivalences as alias join etiquettes on etiquettes.id = etiquette_id
  where statut in ('proposee', 'approuvee')

  union all
  select company_id, 'settings', 'agent_proposal', 'tag_merge_proposals', id, null, 'mcp',
    coalesce(decided_at, created_at), status, target_tag_id, null, source_label, target_label, true, true
  from tag_merge_proposals where status = 'approved' or status = 'proposed' and expires_at > now()

  union all
  select variante.company_id, 'settings', 'translation', 'concept_labels', variante.id, proposed_by,
    case origin when 'agent' then 'mcp' when 'human' then 'personne' else 'inferee' end,
    coalesce(approved_at, created_at), review_status, null, null, variante.label, concepts.label, true, false
  from concept_labels as variante
  join concepts on concepts.kind = concept_kind and concepts.source_id = variante.source_id
  where variante.company_id is not null and review_status in ('proposed', 'approved');
