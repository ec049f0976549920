export const CATALOG_FR_SEARCH = {
  chunk_viewer: {
    document: 'Document',
    sourced_document: 'Document sourcé',
    validity: 'Date\u00A0: {date}',
    page: 'p.\u00A0{page}',
    outline: 'Plan',
    loading_document: 'Chargement du document',
    document_unavailable: 'Document complet indisponible — extrait sourcé affiché seul.',
  },
  citation_link: {
    document: 'Document',
    open_new_tab: 'Ouvrir dans un nouvel onglet',
  },
  errors: {
    session_expired: 'Votre session a expiré. Reconnectez-vous pour relancer la recherche.',
    no_tenant: 'Aucun espace (Tenant) résolu pour votre compte.',
    provider_unavailable: 'Le service de recherche est momentanément indisponible.',
    payload_too_large: 'La requête est trop longue. Raccourcissez-la.',
    network_error: 'Connexion au serveur impossible. Vérifiez votre réseau, puis réessayez.',
    invalid_input: 'Requête invalide. Reformulez votre recherche.',
    failed: 'La recherche a échoué. Réessayez dans un instant.',
  },
  history_results: {
    title: 'Valeurs anciennes (historique)',
    attribute_became: '{attribute} — devenue «\u00A0{value}\u00A0»',
    system_actor: 'Système',
    deleted_value: '(supprimée)',
    masked_value: '(masquée)',
    sensitive_message:
      'Certaines lignes portent un attribut sensible : leur valeur est affichée ici parce que l’historique la trace, et elle est marquée.',
    identifier_warning: 'Le type d’identifiant n’est pas tracé : un changement de type seul ne laisse aucune ligne.',
    sensitive: 'Sensible',
    min_chars: 'Saisissez au moins {count} caractères pour chercher dans les valeurs anciennes.',
    too_long: 'Les valeurs anciennes ne sont pas cherchées : le texte dépasse {count} caractères.',
    searching: 'Recherche dans les valeurs anciennes…',
    failed: 'La recherche dans les valeurs anciennes a échoué.',
    error: 'La recherche dans les valeurs anciennes a échoué — {error}',
    unknown_error: 'erreur inconnue',
    no_match: 'Aucune valeur ancienne ne correspond à «\u00A0{term}\u00A0».',
    partial_list:
      'Liste partielle — les {count} mutations les plus pertinentes sont affichées ; affinez le terme pour en voir d’autres.',
  },
  markdown_view: {
    link: '(lien : {url})',
    image_alt: '[image : {alt}]',
    image: '[image]',
  },
  search_results: {
    match_count: {
      one: '1 extrait correspondant',
      other: '{count} extraits correspondants',
    },
    validity: 'Date\u00A0: {date}',
    stale_tooltip:
      "Source antérieure à la date demandée — susceptible d'avoir été modifiée depuis (signal indicatif, non vérifié).",
    stale: 'Antérieure à la date demandée',
    invalid_period: 'Période invalide',
    invalid_period_description:
      'La date de début est postérieure à la date de fin. Inversez les bornes de période pour voir des résultats.',
    searching: 'Recherche en cours',
    failed: 'La recherche a échoué.',
    not_found: 'Non trouvé dans le fonds',
    no_match:
      'Aucun document ne correspond à «\u00A0{query}\u00A0». Reformulez la requête, élargissez la période, ou ajoutez un nouveau document.',
    searched_places:
      'Cette recherche ne lit que les documents déjà traités et les valeurs anciennes. Les personnes et les sociétés se cherchent dans l’Annuaire, les dossiers dans Documentation › Dossiers.',
    documents_found: 'Documents trouvés',
  },
  search_results_tab: {
    categories: 'Catégories',
    tags: 'Étiquettes',
    results_for_query: 'Résultats pour «\u00A0{query}\u00A0»',
    period_from: 'Période — du',
    period_to: 'au',
    include_undated: 'Inclure les sources sans date connue',
    advanced_filters: 'Filtres avancés',
    advanced_filters_count: 'Filtres avancés ({count})',
    remove_filter: 'Retirer le filtre {value}',
    clear_all: 'Tout effacer',
    expand_search: 'Élargir la recherche (IA)',
    expand_description:
      'Ajoute synonymes et reformulations via l’IA — meilleur rappel, mais interroge l’IA (plus lent).',
    loading_filters: 'Chargement des filtres…',
    filters_unavailable: 'Filtres avancés indisponibles pour le moment.',
    no_filter_metadata: 'Aucune métadonnée de filtrage dans le fonds pour l’instant.',
    rollup_tooltip:
      "Somme des effectifs de cette catégorie et de ses sous-catégories. Un document classé dans les deux y est compté deux fois — d'où l'approximation.",
    rollup_count: '≈{count} avec sous-catégories',
    documents: 'Documents',
    best_passages: 'Les {count} meilleurs extraits. Précisez la recherche pour en trouver d’autres.',
    search: 'Recherche',
    start_search: "Lancez une recherche depuis la barre de l'en-tête (Ctrl+K).",
  },
  search_tab_controller: {
    title: 'Recherche',
  },
  use_open_chunk: {
    document: 'Document',
  },
  use_document_delete: {
    title: 'Supprimer ce document ?',
    document: 'Document',
    description:
      '«\u00A0{title}\u00A0» sera déplacé dans la corbeille : il disparaît du fonds et de la recherche, mais reste restaurable.',
    delete: 'Supprimer',
  },
} as const;
