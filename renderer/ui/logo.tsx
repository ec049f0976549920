import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';

/** The letters z, l and u. */
const WORDMARK_PATH_1 =
  'M0 19.2h62v12l-40.5 28H62v12H0v-12l40.5-28H0zM152 0h13v71.2h-13zM179.4 19.2h13v40h37v-40h13v52h-63z';
/** The letter e. */
const WORDMARK_PATH_2 = 'M76 19.2h62v32H89v8h49v12H76zM89 31.2v8h36v-8z';
/** The z alone, as a symbol. */
const WORDMARK_PATH_3 = 'M0 0h74.3v17.8L30.2 53.4h44.1v17.8H0V53.4l44.1-35.6H0z';

export type LogoProps = Omit<ComponentProps<'svg'>, 'children'> & {
  variant?: 'symbole' | 'logotype';
  /** Makes the mark an image of that name; without it the mark is decorative. */
  title?: string;
};

/** The product's mark, in the colour of the text around it. */
export function Logo({ variant = 'symbole', title, className, ...attributes }: LogoProps) {
  return (
    <svg
      viewBox={variant === 'logotype' ? '0 0 242.4 71.2' : '0 0 74.3 71.2'}
      preserveAspectRatio="xMidYMid meet"
      data-slot="zelu-logo"
      data-variant={variant}
      role={title ? 'img' : undefined}
      aria-label={title || undefined}
      aria-hidden={title ? undefined : 'true'}
      className={merge_classes('fill-current', className)}
      {...attributes}
    >
      {variant === 'logotype' ? (
        <>
          <path d={WORDMARK_PATH_1} />
          <path fillRule="evenodd" d={WORDMARK_PATH_2} />
        </>
      ) : (
        <path fillRule="evenodd" d={WORDMARK_PATH_3} />
      )}
    </svg>
  );
}
