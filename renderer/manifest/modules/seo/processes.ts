/*
 * Describes, as data, the forms that create SEO records: the fields to fill in and the step that
 * sends them. Each form goes through `creation_process`, which adds the settings they share. A
 * step input from `field` takes its value from the form field with the same key, while one from
 * `context`, such as `site_id`, comes from outside the form. Keys are matched as strings, so a
 * renamed field needs its input renamed too. The projections attach each process to the table
 * whose id equals its `table`.
 */
import type { ConfirmedProcessDeclaration, ProcessFormField, StepInput } from '../../types/projection.ts';

/**
 * The prefixes have no trailing dot, since the templates add it: `${MAPS}.new_domain` gives
 * `seo.maps_space.new_domain`.
 */
const MAPS = 'seo.maps_space';
const INTENTIONS = 'seo.intentions_panel';
const CONNECT_FORM = 'seo.seo_site_connect_form';

/**
 * What a process has to state for itself. Since the shared settings aren't picked, writing
 * `severity` or `guard` in one of the literals below is a type error.
 */
type CreationProcess = Pick<
  ConfirmedProcessDeclaration,
  'id' | 'table' | 'title_key' | 'description_key' | 'confirm_label_key' | 'fields' | 'steps'
>;

/**
 * The surface follows the id, so renaming one moves the other: `seo_site_connect` gives
 * `seo.seo_site_connect`, with the prefix doubled.
 */
const creation_process = (declared: CreationProcess): ConfirmedProcessDeclaration => ({
  surface: `seo.${declared.id}`,
  guard: 'member',
  mode: 'creation',
  cancel_label_key: 'core.common.cancel',
  severity: 'primary',
  ...declared,
});

/** Text inputs that have the same name in their source and in the request. */
const inputs = (from: 'context' | 'field', ...names: string[]): StepInput[] =>
  names.map((name) => ({ name, from, key: name, type: 'string' }));

/**
 * The key is `label` whatever the wording, which lets the steps send `label` for a domain, a
 * subject or a cluster alike. Both arguments are suffixes under `MAPS`, whereas `choice_field`
 * expects a whole key.
 */
const label_field = (label: string, placeholder: string): ProcessFormField => ({
  key: 'label',
  label_key: `${MAPS}.${label}`,
  field_type: 'text',
  required: true,
  max_length: 200,
  placeholder_key: `${MAPS}.${placeholder}`,
});

/** A choice among the options that the screen passes as `options_context`. */
const choice_field = (key: string, label_key: string, options_context: string): ProcessFormField => ({
  key,
  label_key,
  field_type: 'enum',
  required: true,
  options_context,
});

/**
 * The form has no field for the site, so `site_id` has to be in the context when it opens.
 */
export const CREATE_DOMAIN = creation_process({
  id: 'seo_domain_create',
  table: 'seo_domain_creation',
  title_key: `${MAPS}.new_domain`,
  description_key: `${MAPS}.domain_create_description`,
  confirm_label_key: `${MAPS}.add_domain`,
  fields: [label_field('domain_name', 'domain_placeholder')],
  steps: [
    {
      source: { kind: 'process', name: 'seo_ontology_domaine_upsert' },
      inputs: [...inputs('context', 'site_id'), ...inputs('field', 'label')],
    },
  ],
});

export const CREATE_SUBJECT = creation_process({
  id: 'seo_subject_create',
  table: 'seo_subject_creation',
  title_key: `${MAPS}.new_subject`,
  description_key: `${MAPS}.subject_create_description`,
  confirm_label_key: `${MAPS}.add_entity`,
  fields: [label_field('entity_name', 'entity_placeholder')],
  steps: [
    {
      source: { kind: 'process', name: 'seo_ontology_entite_upsert' },
      inputs: [...inputs('context', 'site_id'), ...inputs('field', 'label')],
    },
  ],
});

/**
 * The option chosen among `domaines` travels as `domaine_noeud_id`, next to the label, and ties
 * the new cluster to its domain.
 */
export const CREATE_CLUSTER = creation_process({
  id: 'seo_cluster_create',
  table: 'clusters',
  title_key: `${MAPS}.new_cluster`,
  description_key: `${MAPS}.cluster_create_description`,
  confirm_label_key: `${MAPS}.add_cluster`,
  fields: [
    choice_field('domaine_noeud_id', `${MAPS}.cluster_parent_domain`, 'domaines'),
    label_field('cluster_name', 'cluster_placeholder'),
  ],
  steps: [
    {
      source: { kind: 'process', name: 'seo_ontology_cluster_upsert' },
      inputs: [...inputs('context', 'site_id'), ...inputs('field', 'domaine_noeud_id', 'label')],
    },
  ],
});

/**
 * The site and the cluster both come from the context, so this form belongs where a cluster is
 * already selected. The user picks only the subject and its role.
 */
export const ASSIGN_TO_CLUSTER = creation_process({
  id: 'seo_membership_set',
  table: 'seo_membership_creation',
  title_key: `${MAPS}.assign_to_cluster`,
  description_key: `${MAPS}.membership_description`,
  confirm_label_key: `${MAPS}.assign_to_cluster`,
  fields: [
    choice_field('entite_noeud_id', `${MAPS}.entity_to_assign`, 'entites'),
    choice_field('role', `${MAPS}.role`, 'roles'),
  ],
  steps: [
    {
      source: { kind: 'process', name: 'seo_ontology_membership_set' },
      inputs: [...inputs('context', 'site_id', 'cluster_noeud_id'), ...inputs('field', 'entite_noeud_id', 'role')],
    },
  ],
});

/**
 * Here the site is a field, so the request takes nothing from the context; the screen still has to
 * pass the `sites` and `sources` options. `cible` holds either a keyword or an idea: when
 * `source_entree` is `idee`, `wording_when` gives another label and placeholder, while the key,
 * the limit of 2000 and the input stay the same.
 */
export const CREATE_INTENTION = creation_process({
  id: 'seo_intention_create',
  table: 'intentions',
  title_key: `${INTENTIONS}.create`,
  description_key: `${INTENTIONS}.create_description`,
  confirm_label_key: `${INTENTIONS}.create`,
  fields: [
    choice_field('site_id', `${INTENTIONS}.site_selector`, 'sites'),
    choice_field('source_entree', `${INTENTIONS}.source_type`, 'sources'),
    {
      key: 'cible',
      label_key: `${INTENTIONS}.target_keyword`,
      placeholder_key: `${INTENTIONS}.keyword_placeholder`,
      wording_when: {
        field: 'source_entree',
        value: 'idee',
        label_key: `${INTENTIONS}.target_idea`,
        placeholder_key: `${INTENTIONS}.idea_placeholder`,
      },
      field_type: 'text',
      required: true,
      max_length: 2000,
    },
  ],
  steps: [
    {
      source: { kind: 'process', name: 'seo_intention_create' },
      inputs: inputs('field', 'site_id', 'source_entree', 'cible'),
    },
  ],
});

/**
 * Leaves `required` out, so a field is optional unless the caller adds it, as `url` and `name` do.
 */
const connect_field = (key: string, label: string, placeholder: string): ProcessFormField => ({
  key,
  label_key: `${CONNECT_FORM}.${label}`,
  field_type: 'text',
  placeholder_key: `${CONNECT_FORM}.${placeholder}`,
});

/**
 * The step names all five fields although three are optional, so a site can be submitted without
 * its WordPress account or its Search Console property.
 */
export const CONNECT_SITE = creation_process({
  id: 'seo_site_connect',
  table: 'sites',
  title_key: `${CONNECT_FORM}.title`,
  description_key: `${CONNECT_FORM}.description`,
  confirm_label_key: `${CONNECT_FORM}.connect`,
  fields: [
    { ...connect_field('url', 'site_url', 'url_placeholder'), required: true },
    { ...connect_field('name', 'name', 'name_placeholder'), required: true },
    {
      ...connect_field('wp_username', 'wp_user', 'wp_user_placeholder'),
      help_key: `${CONNECT_FORM}.wp_user_help`,
    },
    {
      ...connect_field('wp_application_password', 'wp_password', 'wp_password_placeholder'),
      help_key: `${CONNECT_FORM}.wp_password_help`,
      write_only_secret: true,
      state_context: 'wordpress_secret',
    },
    {
      ...connect_field('gsc_property', 'gsc_property', 'gsc_property_placeholder'),
      help_key: `${CONNECT_FORM}.gsc_property_help`,
    },
  ],
  steps: [
    {
      // A secret goes to a capability, never to an adapter of the screen.
      source: { kind: 'capacity', name: 'seo_site_connect' },
      inputs: inputs('field', 'url', 'name', 'wp_username', 'wp_application_password', 'gsc_property'),
    },
  ],
});
