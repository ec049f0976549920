import { startTransition, useEffect, useState } from 'react';

/** False from a change of the value until the frame that shows it has been painted. */
export function useIsPainted(value: string): boolean {
  const [painted, set_painted] = useState<string | null>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => startTransition(() => set_painted(value)));
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [value]);
  return painted === value;
}
