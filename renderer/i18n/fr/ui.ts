/**
 * Holds the French texts of general interface parts such as menus, labels and selection lists, as
 * nested names that end in a string. A name in braces waits for a parameter;
 * `provider_countries.line` needs both `headquarters` and `inference`, and a call that gives one
 * leaves the other visible in braces.
 */
export const CATALOG_FR_UI = {
  error_state: {
    retry: 'Réessayer',
    technical_detail: 'Détail technique',
  },
  country_badge: {
    aria: 'Pays : {country}',
  },
  country_title: {
    deduced: '{country} (déduit du siège du fournisseur)',
  },
  dropdown_menu: {
    search_placeholder: 'Rechercher…',
  },
  editable_title: {
    rename: 'Renommer',
  },
  expandable_content: {
    show_more: 'Afficher plus',
    show_less: 'Afficher moins',
  },
  label: {
    required: '(obligatoire)',
  },
  provider_countries: {
    headquarters: 'Siège {country}',
    inference: 'inférence {country}',
    line: 'Siège {headquarters} · inférence {inference}',
    self_hosted: 'à l’adresse indiquée',
  },
  search_select: {
    placeholder: 'Choisir…',
    empty_typed: 'Saisissez un texte pour rechercher.',
    searching: 'Recherche en cours…',
    empty_result: 'Aucun résultat pour « {query} ».',
    empty_source: 'Aucune valeur disponible.',
    search_label: 'Rechercher — {label}',
  },
  tag: {
    remove_default: "Retirer l'étiquette",
  },
} as const;
