export const SEO_STATES = [
  'cartes_vides',
  'creation_domaine',
  'creation_sujet',
  'creation_cluster',
  'affectation_cluster',
  'creation_intention',
  'erreur_creation',
  'carte_clusters',
  'lien_indisponible',
  'connexion_wordpress_vide',
  'connexion_wordpress_secret_defini',
  'connexion_wordpress_erreur',
] as const;

export const INGEST_STATES = [
  'vide',
  'depot',
  'texte',
  'decisions',
  'doublon_retour',
  'reprise',
  'lot_200',
  'republication',
  'classification',
  'relations',
] as const;

/** The states that the gallery opens from the page address, by query parameter: `?showcase=1&seo_state=cartes_vides`. */
export const ADDRESS_STATES = {
  seo_state: SEO_STATES,
  ingest_state: INGEST_STATES,
  settings_dialog: ['creation_categorie', 'cle_plateforme'],
} as const;

type Parameter = keyof typeof ADDRESS_STATES;

/** The state that the address names, or undefined when the parameter is absent or has an unknown value. */
export function read_address_state<Name extends Parameter>(
  parameter: Name,
): (typeof ADDRESS_STATES)[Name][number] | undefined {
  const value = new URLSearchParams(window.location.search).get(parameter);
  const states: readonly (typeof ADDRESS_STATES)[Name][number][] = ADDRESS_STATES[parameter];
  return states.find((state) => state === value);
}
