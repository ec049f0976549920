/** The length of every vector in the library. */
export const VECTOR_PLACES = 1024;

/** The space of vectors computed from the words alone, for a library without a model. */
export const LEXICAL_SPACE = 'lexical-fr-v1024';

/** Names the space that a model's vectors belong to. Vectors of two spaces can't be compared. */
export const vector_space = (model: string) => `${model}-v${VECTOR_PLACES}`;
