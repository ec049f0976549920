/*
 * Draws the window buttons of the desktop application from a small table, and sends each click to
 * the window through useWindowControls. The middle button keeps one action, toggleMaximize, and
 * only its label and glyph follow the reported state.
 */
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { useWindowControls } from './use-window-controls.ts';

type WindowButton = { label: TextKey; Glyph: typeof Icon.X; act: () => void; className?: string };

/** Minimise, maximise or restore, and close; nothing in a plain browser, which has its own. */
export function WindowControls() {
  const t = useTranslate();
  const { isDesktop, isMaximized, minimize, toggleMaximize, close } = useWindowControls();
  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render.
  if (!isDesktop) return null;

  // Labels double as React keys. They stay unique because maximise and restore are never in the
  // list together.
  const buttons: WindowButton[] = [
    { label: 'core.window_controls.minimize', Glyph: Icon.Minus, act: minimize },
    isMaximized
      ? { label: 'core.window_controls.restore', Glyph: Icon.Restore, act: toggleMaximize }
      : { label: 'core.window_controls.maximize', Glyph: Icon.Square, act: toggleMaximize },
    { label: 'core.window_controls.close', Glyph: Icon.X, act: close, className: 'hover:text-error' },
  ];
  return (
    <div data-slot="window-controls" className="flex items-center [-webkit-app-region:no-drag]">
      {buttons.map(({ label, Glyph, act, className }) => (
        <button
          key={label}
          type="button"
          aria-label={t(label)}
          onClick={act}
          className={merge_classes(icon_button_classes(), '[&_svg]:size-4', className)}
        >
          <Glyph strokeWidth={1.2} />
        </button>
      ))}
    </div>
  );
}
