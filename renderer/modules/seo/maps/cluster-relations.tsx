/*
 * Shows the relations of one cluster as sentences and holds a small form that adds another. The
 * four form values live in local state and are gathered into a draft, from which the missing
 * fields, the same-subject check and the send permission are worked out again on each render.
 * Submitting passes the draft to the mutation with the site id. The list is drawn from the props
 * alone, so a new relation appears once the parent hands down fresh relations. Loading failures of
 * the relation types and failures of the addition are shown separately under the form.
 */
import { type FormEvent, useState } from 'react';
import type { SeoOntologyRelation } from '#contract/seo/ontology.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { type Choice, ChoiceSelect } from '../data/choice-select.tsx';
import { useAddSeoRelation, useSeoRelationTypes } from '../data/maps-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_SUBTITLE_CLASSES } from '../data/seo-panel.tsx';

type ClusterRelationsProps = {
  siteId: string;
  relations: readonly SeoOntologyRelation[];
  /** All the subjects of the site: a relation may leave the cluster. */
  subjects: readonly Choice[];
};

/**
 * Gives undefined when no choice has this id, so each caller picks its own fallback: '?' for a
 * subject, the raw code for a relation type.
 */
const label_of = (choices: readonly Choice[], id: string) => choices.find(({ value }) => value === id)?.label;

/** The relations of a cluster, and the form that adds one. */
export function ClusterRelations({ siteId, relations, subjects }: ClusterRelationsProps) {
  const t = useTranslate();
  const types_read = useSeoRelationTypes();
  const addition = useAddSeoRelation();
  const [relation_type, set_type] = useState('');
  const [source_noeud_id, set_source] = useState('');
  const [target_noeud_id, set_target] = useState('');
  const [sentence, set_sentence] = useState('');
  // Only the sentence counts as unsaved input. Picking a type or subjects, or typing nothing but
  // spaces, does not set this flag.
  useUnsavedInput(sentence.trim() !== '');

  // While the types load and after a failed read this is an empty list, which keeps the button
  // disabled. The notice that no type is available therefore also checks isSuccess, so that it
  // does not show in those two cases.
  const types = (types_read.data ?? []).map(({ code, label_forward }) => ({ value: code, label: label_forward }));
  // The sentence is trimmed once here, so the text checked for presence is exactly the text sent.
  // A sentence of two spaces becomes '' and counts as missing.
  const draft = { relation_type, source_noeud_id, target_noeud_id, verbalisation: sentence.trim() };
  // The order of these pairs is the order in which missing fields are named to the user. A
  // required value added to the draft needs an entry here too, or the form could be sent without
  // it.
  const fields: [TextKey, string][] = [
    ['seo.maps_space.relation_type', relation_type],
    ['seo.maps_space.entity_source', source_noeud_id],
    ['seo.maps_space.entity_target', target_noeud_id],
    ['seo.maps_space.phrase', draft.verbalisation],
  ];
  // With a type and a source chosen but no target or sentence, this holds two labels: the
  // target's, then the sentence's.
  const missing = fields.filter(([, value]) => value === '').map(([label]) => t(label));
  // The first test matters on an untouched form, where both ids are '' and would otherwise count
  // as the same subject.
  const is_same_subject = source_noeud_id !== '' && source_noeud_id === target_noeud_id;
  const can_send = missing.length === 0 && !is_same_subject && types.length > 0 && !addition.isPending;

  /** Why the button is disabled, once something has been filled in. */
  function obstacle(): string | undefined {
    // This comes before the missing fields, so choosing the same subject twice is reported even
    // while the sentence is still empty.
    if (is_same_subject) return t('seo.maps_space.relation_same_subject');
    // Silent in two cases: nothing is missing, or all four fields are, which is the untouched
    // form. With one to three missing, the message lists them.
    if (missing.length === 0 || missing.length === fields.length) return undefined;
    return t('seo.maps_space.relation_missing', { fields: missing.join(', ') });
  }

  function submit(event: FormEvent) {
    // Without this the browser would carry out its own form submission and reload the page.
    event.preventDefault();
    // The condition is tested here as well as on the button, so any submit event meets the same
    // rule. Only a success clears the sentence: after a failure the text stays for another try,
    // and the type and subjects stay chosen in both cases, ready for a similar relation.
    if (can_send) addition.mutate({ site_id: siteId, ...draft }, { onSuccess: () => set_sentence('') });
  }

  return (
    <div data-slot="seo-cluster-relations" className={SEO_BOX_CLASSES}>
      <h4 className={SEO_SUBTITLE_CLASSES}>{t('seo.maps_space.relations_title')}</h4>
      {relations.length === 0 ? (
        <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.relations_empty')}</p>
      ) : (
        <ul className="flex flex-col gap-1 text-small wrap-anywhere text-text-primary">
          {relations.map((relation) => (
            <li key={relation.id}>
              <span className="text-text-secondary">
                {label_of(subjects, relation.source_noeud_id) ?? '?'} →{' '}
                {label_of(subjects, relation.target_noeud_id) ?? '?'}
              </span>{' '}
              : {label_of(types, relation.relation_type) ?? relation.relation_type} — {relation.verbalisation}
            </li>
          ))}
        </ul>
      )}
      <form className="flex flex-wrap items-center gap-2" onSubmit={submit}>
        <ChoiceSelect
          label={t('seo.maps_space.relation_type')}
          placeholder={t('seo.maps_space.relation_type')}
          choices={types}
          value={relation_type}
          onChange={set_type}
        />
        <ChoiceSelect
          label={t('seo.maps_space.entity_source')}
          placeholder={t('seo.maps_space.from')}
          choices={subjects}
          value={source_noeud_id}
          onChange={set_source}
        />
        <ChoiceSelect
          label={t('seo.maps_space.entity_target')}
          placeholder={t('seo.maps_space.to')}
          choices={subjects}
          value={target_noeud_id}
          onChange={set_target}
        />
        <Input
          className="w-auto min-w-[14rem] flex-1"
          aria-label={t('seo.maps_space.phrase')}
          placeholder={t('seo.maps_space.phrase_placeholder')}
          value={sentence}
          onChange={(event) => set_sentence(event.target.value)}
        />
        <Button type="submit" size="sm" disabled={!can_send}>
          {t(addition.isPending ? 'seo.maps_space.adding' : 'seo.maps_space.add_relation')}
        </Button>
      </form>
      <p role="status" className={SEO_NOTE_CLASSES}>
        {obstacle()}
      </p>
      {types_read.isSuccess && types.length === 0 && (
        <InlineAlert tone="info" slot="seo-relation-type-unavailable">
          {t('seo.maps_space.relation_type_unavailable')}
        </InlineAlert>
      )}
      {types_read.isError && (
        <InlineAlert tone="error" slot="seo-relation-type-error">
          {t('seo.maps_space.relation_type_load_error')}
        </InlineAlert>
      )}
      <SeoErrorAlert slot="seo-cluster-relation-error" error={addition.error} />
    </div>
  );
}
