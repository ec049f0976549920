import { type ReactNode, useEffect, useRef } from 'react';
import { PreSessionShell } from './pre-session-shell.tsx';

type ScreensCoverProps = { slot: string; label: string; children: ReactNode };

/** A form underneath would take a press, the focus or Escape up here for one outside of it, and close. */
const conceal = (event: Event) => event.stopPropagation();
const conceal_escape = (event: KeyboardEvent) => event.key === 'Escape' && conceal(event);

/** Covers the signed-in screens, which stay as they are underneath because they hold unsaved text. */
export function ScreensCover({ slot, label, children }: ScreensCoverProps) {
  const cover = useRef<HTMLDialogElement>(null);
  // The browser's own modal dialog lies above every other, and nothing under it can be reached.
  useEffect(() => {
    for (const type of ['pointerdown', 'focusin']) cover.current?.addEventListener(type, conceal);
    window.addEventListener('keydown', conceal_escape, true);
    cover.current?.showModal();
    return () => window.removeEventListener('keydown', conceal_escape, true);
  }, []);
  return (
    <dialog
      ref={cover}
      data-slot={slot}
      aria-label={label}
      // The notice on other servers would open its dialog underneath.
      className="pointer-events-auto m-0 h-dvh max-h-none w-dvw max-w-none bg-surface-core text-text-primary [&_[data-slot=self-host-notice]]:hidden"
      onCancel={(event) => event.preventDefault()}
      onClose={() => cover.current?.showModal()}
    >
      <PreSessionShell>{children}</PreSessionShell>
    </dialog>
  );
}
