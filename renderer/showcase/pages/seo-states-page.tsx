/*
 * Draws one SEO gallery state chosen by the page address: an empty message, sample cluster cards
 * or a declared process dialog. The address value is read at mount, then passed down through a
 * seeded query client and the tooltip and toast providers to the page, which builds the fixtures
 * and picks the parts to show. Creation and assignment dialogs write through a local stub whose
 * successes are counted in a data attribute, while the WordPress connection dialogs are disabled
 * and take their look from props.
 */
import { useEffect, useMemo, useState } from 'react';
import type { SeoOntologyCluster } from '#contract/seo/ontology.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ConfirmedProcessDeclaration } from '#renderer/manifest/types/projection.ts';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import { INTENTION_SOURCE_LABELS } from '#renderer/modules/seo/data/intention-labels.ts';
import { CLUSTER_ROLE_LABELS } from '#renderer/modules/seo/maps/cluster-card.tsx';
import { node_choices } from '#renderer/modules/seo/maps/map-rows.ts';
import { OntologyGraphView } from '#renderer/modules/seo/maps/ontology-graph.tsx';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { read_address_state } from '../address-states.ts';
import { submit_dialog_form, watch_until } from '../dom-driver.ts';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { Caption, do_nothing, PAGE_CLASSES } from '../showcase-section.tsx';
import {
  CREATED_NODE_ID,
  SEO_STATE_PROJECTIONS,
  type SeoFixtures,
  type SeoState,
  SITE_ID,
  seo_confirmed_process,
  seo_fixtures,
} from './seo-fixtures.ts';

const DIALOG_SLOT = 'showcase-seo-dialog';

/** The one SEO state that the page address names. */
export function SeoShowcase() {
  // The lazy initialiser reads the address at mount, so a later address change has no effect until
  // the component mounts again.
  const [state] = useState(() => read_address_state('seo_state'));
  return state ? <SeoStateFrame state={state} /> : null;
}

function SeoStateFrame({ state }: { state: SeoState }) {
  // Created once per mount: a client built on each render would throw away the cache whenever the
  // frame rendered again.
  const [client] = useState(() => make_seeded_client());
  return (
    <FixtureScope client={client} company_id="showcase-seo-local">
      <Tooltip.Provider>
        <Toast.Provider>
          <SeoStatePage state={state} />
          <Toast.Viewport />
        </Toast.Provider>
      </Tooltip.Provider>
    </FixtureScope>
  );
}

function SeoStatePage({ state }: { state: SeoState }) {
  const t = useTranslate();
  // As long as t stays the same, the render that follows a write reuses the same nodes and cards.
  const fixtures = useMemo(() => seo_fixtures(t), [t]);
  // Exposed as data-local-writes on the section, so a stubbed write can be observed from the DOM.
  // It goes from 0 to 1 on the first success and stays at 0 in erreur_creation.
  const [writes, set_writes] = useState(0);
  return (
    <section data-slot={`showcase-seo-${state}`} data-local-writes={writes} className={PAGE_CLASSES}>
      {state === 'cartes_vides' && (
        <EmptyState
          headingLevel="h3"
          title={t('seo.maps_space.clusters_empty_title')}
          description={t('seo.maps_space.clusters_empty_description')}
        />
      )}
      {state in SEO_STATE_PROJECTIONS && (
        <SeoDialog state={state} fixtures={fixtures} onWrite={() => set_writes((count) => count + 1)} />
      )}
      {(state === 'carte_clusters' || state === 'lien_indisponible') &&
        fixtures.cards.map((card) => <ClusterSample key={card.cluster.noeud_id} card={card} />)}
      {state === 'lien_indisponible' && (
        <>
          <Button disabled className="self-start">
            {t('seo.maps_space.add_relation')}
          </Button>
          <InlineAlert tone="info" slot="seo-relation-type-unavailable">
            {t('seo.maps_space.relation_type_unavailable')}
          </InlineAlert>
        </>
      )}
    </section>
  );
}

/**
 * Starts open, and a success closes it. The state must have an entry in SEO_STATE_PROJECTIONS,
 * because seo_confirmed_process throws during render for any other.
 */
function SeoDialog({ state, fixtures, onWrite }: { state: SeoState; fixtures: SeoFixtures; onWrite: () => void }) {
  const t = useTranslate();
  const [open, set_open] = useState(true);
  const { process, writer } = seo_confirmed_process(state);
  const fails = state === 'erreur_creation';
  // Only the failing state submits its own form, so that the error shows without a click. The form
  // may not be in the document yet when the effect runs, hence the watch on the body. What
  // watch_until returns becomes the effect's cleanup.
  useEffect(() => (fails ? watch_until(document.body, () => submit_dialog_form(DIALOG_SLOT)) : undefined), [fails]);

  // Stands in for the declared writer. The throw comes before onWrite, so a refused creation is
  // not counted. The two ids come after the spread and so win over any id among the inputs.
  function write(inputs: Row) {
    if (fails) throw new Error(t('app.invoke_errors.invalid_request'));
    onWrite();
    return { ...inputs, id: CREATED_NODE_ID, noeud_id: CREATED_NODE_ID };
  }

  // Site states get a disabled dialog with no adapter; the others get the stub under the name of
  // the process's first writer. erreur_creation also starts with the sample domain's label, so the
  // automatic submission has a value to send.
  const state_props =
    SEO_STATE_PROJECTIONS[state] === 'sites'
      ? connection_props(state, process, t)
      : { process_adapters: { [writer]: write }, initial_values: fails ? { label: fixtures.domain.label } : undefined };
  return (
    <ProcessusConfirmeDeclare
      {...state_props}
      process_id={process.id}
      slot={DIALOG_SLOT}
      open={open}
      onOpenChange={set_open}
      context={{ site_id: SITE_ID, cluster_noeud_id: fixtures.cluster.noeud_id, role: 'admin' }}
      options={dialog_options(fixtures, t)}
      onSuccess={() => set_open(false)}
      onError={do_nothing}
    />
  );
}

/** A process with a secret accepts no stub writer, so its dialog is disabled instead. */
function connection_props(state: SeoState, process: ConfirmedProcessDeclaration, t: Translate) {
  // Found by its write_only_secret flag rather than by its key, so renaming the field in the
  // manifest does not break the sample.
  const secret = process.fields.find(({ write_only_secret }) => write_only_secret);
  if (!secret) throw new Error('Champ secret WordPress absent du processus SEO');
  // Prefills the defined-secret and error states. The secret itself is left out: whether one is
  // stored is told through secret_defined below, which is true for
  // connexion_wordpress_secret_defini and false for the empty and error states.
  const site = { url: 'https://cabinet.invalid', name: t('seo.maps_space.site_selector'), wp_username: 'showcase' };
  return {
    disabled: true,
    initial_values: state === 'connexion_wordpress_vide' ? undefined : site,
    field_states: {
      [secret.state_context ?? secret.key]: { secret_defined: state === 'connexion_wordpress_secret_defini' },
    },
    error: state === 'connexion_wordpress_erreur' ? t('app.invoke_errors.invalid_request') : undefined,
  };
}

function dialog_options({ domain, subjects }: SeoFixtures, t: Translate) {
  // Turns a map of codes to label keys into choices, in the map's own key order. The label is
  // translated, while the value stays the raw code.
  const choices = (labels: Record<string, TextKey>) =>
    Object.entries(labels).map(([value, label]) => ({ value, label: t(label) }));
  return {
    domaines: node_choices([domain]),
    entites: node_choices(subjects),
    roles: choices(CLUSTER_ROLE_LABELS),
    sites: [{ value: SITE_ID, label: t('seo.maps_space.site_selector') }],
    sources: choices(INTENTION_SOURCE_LABELS),
  };
}

/**
 * The badge tone follows the role in the membership, not the subject: the first sample subject
 * gets success in the first card, where it is primary, and neutral in the second, where it is
 * secondary.
 */
function ClusterSample({ card }: { card: SeoOntologyCluster }) {
  const t = useTranslate();
  return (
    <section data-slot="showcase-seo-cluster" className="flex flex-col gap-2">
      <h3 className="font-semibold text-h4">{card.cluster.label}</h3>
      <Caption>{t('seo.maps_space.domain_value', { label: card.domaine?.label })}</Caption>
      <div className="flex flex-wrap gap-2">
        {card.membres.map(({ entite, role }) => (
          <Badge key={entite.noeud_id} tone={role === 'primary' ? 'success' : 'neutral'}>
            {t('seo.maps_space.primary_badge', { role: t(CLUSTER_ROLE_LABELS[role]), name: entite.label })}
          </Badge>
        ))}
      </div>
      <OntologyGraphView card={card} />
    </section>
  );
}
