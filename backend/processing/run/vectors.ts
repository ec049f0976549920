import type { Passage } from './passages.ts';

/** What a passage's vector stands for. */
export const searched_text = ({ heading_path, content }: Passage) => [...heading_path, content].join('\n');

/** An array literal is read much faster than a JSON list. Values too small for a `real` become zero. */
export const vector_literal = (vector: readonly number[]) =>
  `{${vector.map((value) => Math.round(value * 1e7) / 1e7).join()}}`;
