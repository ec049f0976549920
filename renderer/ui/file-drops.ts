import { type RefObject, useEffect, useEffectEvent, useState } from 'react';

const holds_files = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') === true;

/** The browser would open files that nothing takes in tabs of their own. */
export function refuse_stray_files(): void {
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented || !holds_files(event)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}

/**
 * Takes files that are dropped on an element, or anywhere in the dialog around it. Tells whether some are held over it.
 * The transfer must be read during `onDrop`.
 */
export function useFileDrops(
  element: RefObject<HTMLElement | null>,
  disabled: boolean,
  onDrop: (transfer: DataTransfer) => void,
): boolean {
  const [is_over, set_over] = useState(false);
  const drop = useEffectEvent(onDrop);
  useEffect(() => {
    const zone = element.current?.closest<HTMLElement>('[role="dialog"]') ?? element.current;
    if (!zone || disabled) return;
    const take = (event: DragEvent) => {
      if (!holds_files(event)) return;
      event.preventDefault();
      set_over(event.type === 'dragover');
      if (event.type === 'drop' && event.dataTransfer) drop(event.dataTransfer);
    };
    const leave = ({ relatedTarget }: DragEvent) => {
      if (!(relatedTarget instanceof Node && zone.contains(relatedTarget))) set_over(false);
    };
    zone.addEventListener('dragover', take);
    zone.addEventListener('drop', take);
    zone.addEventListener('dragleave', leave);
    return () => {
      zone.removeEventListener('dragover', take);
      zone.removeEventListener('drop', take);
      zone.removeEventListener('dragleave', leave);
      set_over(false);
    };
  }, [element, disabled]);
  return is_over;
}
