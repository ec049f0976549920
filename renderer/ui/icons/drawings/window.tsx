import { glyph } from '../icon-base.tsx';

/** The window and its panes. */
export const WINDOW_GLYPHS = {
  Minus: glyph('Minus', <path d="M5.25 12h13.5" />),
  Square: glyph('Square', <rect x="5.25" y="5.25" width="13.5" height="13.5" rx="2.25" />),
  Restore: glyph(
    'Restore',
    <>
      <rect x="6" y="8.7" width="9.3" height="9.3" rx="2" />
      <path d="M8.7 8.7V8a2 2 0 0 1 2-2H16a2 2 0 0 1 2 2v5.3a2 2 0 0 1-2 2h-.7" />
    </>,
  ),
  X: glyph('X', <path d="m7 7 10 10M17 7 7 17" />),
  PanelLeft: glyph(
    'PanelLeft',
    <>
      <rect x="2.25" y="3.75" width="19.5" height="16.5" rx="2.25" />
      <path d="M11.25 3.75v16.5" />
      <rect x="6" y="9" width="1.5" height="6" rx=".75" fill="currentColor" stroke="none" />
    </>,
  ),
  PanelRight: glyph(
    'PanelRight',
    <>
      <rect x="2.25" y="3.75" width="19.5" height="16.5" rx="2.25" />
      <path d="M12.75 3.75v16.5" />
      <rect x="16.5" y="9" width="1.5" height="6" rx=".75" fill="currentColor" stroke="none" />
    </>,
  ),
  SplitMain: glyph(
    'SplitMain',
    <>
      <rect x="2.25" y="3.75" width="19.5" height="16.5" rx="2.25" />
      <path d="M12 3.75v16.5" />
    </>,
  ),
  SplitVertical: glyph(
    'SplitVertical',
    <>
      <rect x="2.25" y="3.75" width="19.5" height="16.5" rx="2.25" />
      <path d="M12 3.75v16.5" />
      <path d="M5.5 9.75h3.25M5.5 14.25h3.25M15.25 9.75h3.25M15.25 14.25h3.25" opacity=".45" />
    </>,
  ),
  SplitHorizontal: glyph(
    'SplitHorizontal',
    <>
      <rect x="2.25" y="3.75" width="19.5" height="16.5" rx="2.25" />
      <path d="M2.25 12h19.5" />
      <path d="M6.75 8h10.5M6.75 16h10.5" opacity=".45" />
    </>,
  ),
};
