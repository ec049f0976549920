const UNREAD_BADGE_MAX = 9;

/**
 * A counter over the top right of a button, whose own name must say the count. Put it beside the button in a positioned
 * wrapper: text inside a button must be part of its name, and "9+" is not.
 */
export function UnreadDot({ count }: { count: number }) {
  if (count <= 0) return null;
  return (
    <span
      data-slot="unread-dot"
      aria-hidden="true"
      className="pointer-events-none absolute top-0 right-0 flex h-[15px] min-w-[15px] items-center justify-center rounded-full bg-error px-0.5 font-semibold text-[10px] text-text-inverse leading-none"
    >
      {count > UNREAD_BADGE_MAX ? `${UNREAD_BADGE_MAX}+` : count}
    </span>
  );
}
