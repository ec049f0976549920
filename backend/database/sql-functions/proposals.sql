-- What waits for a person's decision, and what a person has approved: one line each, whatever table holds the object.
-- `approvable_code` names that table. It shows what the reader may see in the tables below it.
drop view if exists v_approbations;
create view v_approbations with (security_invoker = true) as
  with classement as (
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
  )
  select classement.company_id, coalesce(nature.module_id, tableau.owner_module) as module,
    'classification_assignment' as kind, approvable_code, classement.id as object_id, null::uuid as actor,
    classement.provenance, occurred_at, status, coalesce(noeud_id, ligne_id) as subject_id, run_id, libelle as proposed_label,
    coalesce(noeud.label, tableau.label) as target_label, false as is_for_admins, false as retain_equivalence_choice
  from classement
  left join noeuds as noeud on noeud.id = noeud_id
  left join types_entites as nature on nature.id = noeud.type_id
  left join table_rows as ligne on ligne.id = ligne_id
  left join declared_tables as tableau on tableau.id = ligne.table_id
  where noeud.deleted_at is null and ligne.deleted_at is null and tableau.deleted_at is null

  union all
  select relation.company_id, coalesce(type.module_id, nature.module_id), 'relationship', 'relations', relation.id,
    relation.created_by, relation.provenance, coalesce(approved_at, relation.created_at), status, source_id, run_id,
    left(source.label, 200) || ' · ' || label_forward, cible.label, false, false
  from relations as relation
  join types_relations as type on type.id = relation.type_id
  join noeuds as source on source.id = source_id and source.deleted_at is null
  join types_entites as nature on nature.id = source.type_id
  join noeuds as cible on cible.id = target_id and cible.deleted_at is null
  where recu_id is null and date_fin is null and relation.provenance <> 'manuelle'

  union all
  select noeud.company_id, nature.module_id, 'entity', 'noeuds', noeud.id, noeud.created_by, noeud.provenance,
    noeud.created_at, 'proposed', noeud.id, null, noeud.label, nature.labels ->> 'fr', false, false
  from noeuds as noeud join types_entites as nature on nature.id = noeud.type_id
  where statut = 'candidate' and noeud.deleted_at is null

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
