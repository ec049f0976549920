import { useEffect, useState } from 'react';
import type { GraphTypeFilter } from '#renderer/app/clients/graph-filters.ts';

const TEXT_DEBOUNCE_MS = 200;

export function useGraphFilters() {
  const [typeFilter, setTypeFilter] = useState<GraphTypeFilter>('all');
  const [text, setText] = useState('');
  const [debouncedText, set_debounced_text] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => set_debounced_text(text), TEXT_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return { typeFilter, setTypeFilter, text, setText, debouncedText };
}
