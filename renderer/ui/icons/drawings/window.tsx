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
      <rect x="3.75" y="5.25" width="16.5" height="13.5" rx="2.25" />
      <path d="M9.75 5.25v13.5" />
      <rect x="6" y="9.75" width="1.5" height="4.5" rx=".75" fill="currentColor" stroke="none" />
    </>,
  ),
  PanelRight: glyph(
    'PanelRight',
    <>
      <rect x="3.75" y="5.25" width="16.5" height="13.5" rx="2.25" />
      <path d="M14.25 5.25v13.5" />
      <rect x="16.5" y="9.75" width="1.5" height="4.5" rx=".75" fill="currentColor" stroke="none" />
    </>,
  ),
  SplitMain: glyph(
    'SplitMain',
    <>
      <rect x="3.75" y="5.25" width="16.5" height="13.5" rx="2.25" />
      <path d="M12 5.25v13.5" />
    </>,
  ),
  SplitVertical: glyph(
    'SplitVertical',
    <>
      <rect x="3.75" y="5.25" width="16.5" height="13.5" rx="2.25" />
      <path d="M12 5.25v13.5" />
      <path d="M6.75 9H9M15 9h2.25" opacity=".45" />
    </>,
  ),
  SplitHorizontal: glyph(
    'SplitHorizontal',
    <>
      <rect x="3.75" y="5.25" width="16.5" height="13.5" rx="2.25" />
      <path d="M3.75 12h16.5" />
      <path d="M6.75 8.75h4.5M6.75 15.25h4.5" opacity=".45" />
    </>,
  ),
};
