import { glyph } from '../icon-base.tsx';

/** Arrows, handles and states. */
export const SIGN_GLYPHS = {
  ChevronDown: glyph('ChevronDown', <path d="m6.5 9.7 5.5 5.5 5.5-5.5" />),
  ChevronRight: glyph('ChevronRight', <path d="m9.7 6.5 5.5 5.5-5.5 5.5" />),
  ChevronLeft: glyph('ChevronLeft', <path d="M14.3 6.5 8.8 12l5.5 5.5" />),
  GripVertical: glyph(
    'GripVertical',
    <g fill="currentColor" stroke="none">
      <circle cx="9" cy="6" r="1.4" />
      <circle cx="15" cy="6" r="1.4" />
      <circle cx="9" cy="12" r="1.4" />
      <circle cx="15" cy="12" r="1.4" />
      <circle cx="9" cy="18" r="1.4" />
      <circle cx="15" cy="18" r="1.4" />
    </g>,
  ),
  Dots: glyph(
    'Dots',
    <g fill="currentColor" stroke="none">
      <circle cx="5.25" cy="12" r="1.6" />
      <circle cx="12" cy="12" r="1.6" />
      <circle cx="18.75" cy="12" r="1.6" />
    </g>,
  ),
  Check: glyph('Check', <path d="m5 13.8 4.2 4.2L19.7 7.5" />),
  AlertTriangle: glyph(
    'AlertTriangle',
    <path d="M10.05 4.6 2.9 17a2.25 2.25 0 0 0 1.95 3.37h14.3A2.25 2.25 0 0 0 21.1 17L13.95 4.6a2.25 2.25 0 0 0-3.9 0zM12 9.25v4.5M12 17h.01" />,
  ),
  Info: glyph(
    'Info',
    <>
      <circle cx="12" cy="12" r="10" />
      <path d="M12 11v6M12 7.25h.01" />
    </>,
  ),
  Help: glyph(
    'Help',
    <>
      <circle cx="12" cy="12" r="10" />
      <path d="M9 9.1a3.05 3.05 0 1 1 4.6 2.65c-1 .6-1.6 1.2-1.6 2.25M12 17.4h.01" />
    </>,
  ),
  Bell: glyph(
    'Bell',
    <path d="M12 3.25V5M4.9 16.75c1.35-1.3 1.85-2.7 1.85-4.75v-1.75a5.25 5.25 0 0 1 10.5 0V12c0 2.05.5 3.45 1.85 4.75zM9.75 19.75a2.4 2.4 0 0 0 4.5 0" />,
  ),
  Lock: glyph(
    'Lock',
    <>
      <rect x="5.25" y="9.75" width="13.5" height="10.5" rx="2.25" />
      <path d="M8.25 9.75V7.5a3.75 3.75 0 0 1 7.5 0v2.25M12 14.25v1.5" />
    </>,
  ),
  Dot: glyph('Dot', <circle cx="12" cy="12" r="3" fill="currentColor" stroke="none" />),
};
