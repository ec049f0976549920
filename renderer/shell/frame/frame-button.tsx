import type { ComponentProps } from 'react';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';

type FrameButtonProps = Omit<ComponentProps<'button'>, 'children' | 'className'> & {
  icon: GlyphComponent;
  /** The accessible name; also the tooltip unless `title` is given. */
  label: string;
  /** Makes it a toggle. */
  pressed?: boolean;
};

const OFF_CLASSES = `${icon_button_classes()} [-webkit-app-region:no-drag]`;
const ON_CLASSES = `${icon_button_classes({ active: true })} [-webkit-app-region:no-drag]`;

/** An icon button of the app bar. */
export function FrameButton({ icon: Glyph, label, pressed, ...props }: FrameButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      aria-pressed={pressed}
      className={pressed ? ON_CLASSES : OFF_CLASSES}
      {...props}
    >
      <Glyph />
    </button>
  );
}
