import type { ComponentProps, ReactNode } from 'react';
import { merge_classes } from '../merge-classes.ts';
import { ICON_OPTICAL_METRICS, type OpticalMetrics } from './metrics.ts';

/** Stroke width before optical correction, in units of the 24-unit box. */
export const ICON_STROKE_WIDTH = 1.6;

const UNCORRECTED: OpticalMetrics = { scale: 1, weight: 1 };

export type GlyphProps = Omit<ComponentProps<'svg'>, 'children'>;

/** One drawing of the registry, to be rendered or kept as a value in a table. */
export type GlyphComponent = (props: GlyphProps) => ReactNode;

type IconBaseProps = ComponentProps<'svg'> & {
  /** The key whose optical metrics apply. */
  glyph?: string;
};

export function IconBase({ glyph, children, className, 'aria-label': label, ...attributes }: IconBaseProps) {
  const { scale, weight } = (glyph && ICON_OPTICAL_METRICS[glyph]) || UNCORRECTED;
  const corrected = scale !== 1 || weight !== 1;
  return (
    <svg
      xmlns="http://www.w3.org/2000/svg"
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={written_stroke_width(scale, weight)}
      strokeLinecap="round"
      strokeLinejoin="round"
      role={label ? 'img' : undefined}
      aria-hidden={label ? undefined : 'true'}
      aria-label={label || undefined}
      focusable="false"
      className={merge_classes('size-5 shrink-0', className)}
      {...attributes}
    >
      {corrected ? <g transform={`translate(12 12) scale(${scale}) translate(-12 -12)`}>{children}</g> : children}
    </svg>
  );
}

/** Compensates for the group's scale, which also scales the stroke. */
function written_stroke_width(scale: number, weight: number): number {
  return Math.round(((ICON_STROKE_WIDTH * weight) / scale) * 10_000) / 10_000;
}

/** A drawing under its key. Callers may change everything but its shapes and its metrics. */
export function glyph(key: string, shapes: ReactNode): GlyphComponent {
  const draw: GlyphComponent = (props) => (
    <IconBase {...props} glyph={key}>
      {shapes}
    </IconBase>
  );
  return Object.assign(draw, { displayName: `Icon.${key}` });
}
