/*
 * Draws a decorative imitation of the application, with an icon rail, a side list, a table and a
 * right-hand column, all built from plain bars. It holds no state and no data, is hidden from
 * assistive technology and ignores the pointer. It is positioned absolutely, so it fills the
 * nearest positioned ancestor, which for AuthCard is its main element.
 */
import { merge_classes } from '#renderer/ui/merge-classes.ts';

/** The application frame as a blurred skeleton, behind the sign-in cards. */
export function AuthBackdrop() {
  return (
    <div
      data-slot="auth-backdrop"
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 select-none overflow-hidden"
    >
      <div className="flex h-full scale-105 flex-col gap-3 p-2 blur-md">
        <div className="flex items-center gap-4">
          <div className="size-5 shrink-0 rounded-sm bg-accent opacity-70" />
          <SkeletonBar className="w-1/6" />
          <SkeletonBar className="w-1/6" />
        </div>
        <div className="flex min-h-0 flex-1 gap-5">
          <div className="flex flex-col gap-[26px]">
            <div className="size-5 shrink-0 rounded-sm bg-accent opacity-60" />
            {repeat(4, (index) => (
              <div key={index} className="size-5 shrink-0 rounded-sm bg-text-secondary/40" />
            ))}
          </div>
          <div className="flex w-1/5 flex-col gap-[26px]">
            <SkeletonBar className="w-2/3" />
            {repeat(40, (index) => (
              <SkeletonBar key={index} className={index % 3 === 0 ? 'w-full' : 'w-4/5'} />
            ))}
          </div>
          <div className="flex min-w-0 flex-1 flex-col gap-[26px]">
            {repeat(61, (index) => (
              <div key={index} className="flex gap-5">
                <SkeletonBar className="w-1/3" />
                <SkeletonBar className="w-1/5" />
                <SkeletonBar className="w-1/6" />
              </div>
            ))}
          </div>
          <div className="flex w-1/6 flex-col gap-[26px]">
            <SkeletonBar className="w-1/2" />
            {repeat(30, (index) => (
              <SkeletonBar key={index} className="w-full" />
            ))}
          </div>
        </div>
      </div>
      <div className="absolute inset-0 bg-surface-sunken/55" />
    </div>
  );
}

/**
 * The bars don't shrink, so a long column runs past the frame and is clipped instead of being
 * squashed. The 61 table rows take 61 × 14 + 60 × 26 = 2414 pixels before scaling, enough to fill
 * a tall window.
 */
function SkeletonBar({ className }: { className?: string }) {
  return <div className={merge_classes('h-[14px] shrink-0 rounded-sm bg-text-secondary/40', className)} />;
}

/**
 * Calls make with 0 up to count - 1. The lists never change order, so callers can use the index as
 * the React key.
 */
function repeat<T>(count: number, make: (index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => make(index));
}
