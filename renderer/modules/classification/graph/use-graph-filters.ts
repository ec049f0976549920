/*
 * Holds the type and text filters of a graph, returning the text both as typed and debounced by
 * 200 ms.
 */
import { useState } from 'react';
import type { GraphTypeFilter } from '#renderer/app/clients/graph-filters.ts';
import { useDebouncedValue } from '#renderer/ui/use-debounced-value.ts';

const TEXT_DEBOUNCE_MS = 200;

export function useGraphFilters() {
  const [typeFilter, setTypeFilter] = useState<GraphTypeFilter>('all');
  const [text, setText] = useState('');
  return { typeFilter, setTypeFilter, text, setText, debouncedText: useDebouncedValue(text, TEXT_DEBOUNCE_MS) };
}
