import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Skeleton } from '#renderer/ui/skeleton.tsx';

/** Three lines in place of a text that is on its way. Without a label it is silent for screen readers. */
export function TextSkeleton({ label, className }: { label?: string; className?: string }) {
  return (
    <div
      {...(label && { role: 'status', 'aria-label': label })}
      className={merge_classes('flex flex-col gap-2', className)}
    >
      <Skeleton className="h-4 w-1/2" />
      <Skeleton className="h-4 w-full" />
      <Skeleton className="h-4 w-5/6" />
    </div>
  );
}
