// Every figure by which the gate, the proof and the articles are judged.

/** The gate's second stage: pages that the search engine shows for the target. */
export const SEARCH_RESULTS = {
  window_days: 90,
  /** Over the window. A page seen less often, or further down, doesn't hold the query. */
  impressions_min: 10,
  position_max: 20,
  /** A page competes when it has this share of the impressions of the most seen page. */
  rival_share: 0.2,
};

/** The gate's third stage. Scores go from 0 to 1; a page competes when it lies within `rival_margin` of the best. */
export const PASSAGES = {
  top_k: 40,
  chunks_shown: 5,
  /**
   * The score by words weighs the likeness of the title against the words found in the best passage. A page that holds
   * this share of the words, the rare ones counting most, is named even if it doesn't compete: it may answer in others.
   */
  words: { covers: 0.65, rival_margin: 0.08, title_weight: 0.6, names: 0.25 },
  /** The cosine of a provider's vectors. It is high on purpose: where it is missed, the words still decide. */
  vectors: { covers: 0.85, rival_margin: 0.02 },
};

export const PROOF = {
  window_days: 28,
  impressions_min: 10,
  conflicts_max: 1000,
  review_days: 90,
  /** How many neighbours are kept for each article. */
  neighbours: 10,
  phantom_top_k: 50,
  phantom_similarity: { lexical: 0.75, model: 0.95 },
};

export const RETURN = { window_days: 28, cost_alert_eur: 0.5 };

/** An article goes to review with this many words. */
export const ARTICLE_WORDS_MIN = 300;
