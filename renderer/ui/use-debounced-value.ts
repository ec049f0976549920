import { useEffect, useState } from 'react';

/** Follows a value once it has stayed the same for the given time. */
export function useDebouncedValue<Value>(value: Value, delay_ms: number): Value {
  const [debounced, set_debounced] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => set_debounced(value), delay_ms);
    return () => clearTimeout(timer);
  }, [value, delay_ms]);
  return debounced;
}
