import { glyph } from '../icon-base.tsx';

/** Types of fields and what a value is. */
export const VALUE_GLYPHS = {
  Text: glyph('Text', <path d="M5.25 7.75v-2.5h13.5v2.5M12 5.25v13.5M9.5 18.75h5" />),
  TextLines: glyph('TextLines', <path d="M3.75 5.25h16.5M3.75 9.75h16.5M3.75 14.25h16.5M3.75 18.75h9" />),
  Hash: glyph('Hash', <path d="M10 3.75 7.75 20.25M16.25 3.75 14 20.25M4.5 8.25h15.75M3.75 15.75H19.5" />),
  CheckSquare: glyph(
    'CheckSquare',
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="2.25" />
      <path d="m7.75 12.5 2.9 2.9 5.6-6.4" />
    </>,
  ),
  Calendar: glyph(
    'Calendar',
    <>
      <rect x="3.75" y="5.25" width="16.5" height="15" rx="2.25" />
      <path d="M3.75 9.75h16.5M8.25 3v3.75M15.75 3v3.75" />
    </>,
  ),
  CalendarClock: glyph(
    'CalendarClock',
    <>
      <path d="M9.75 20.25H6A2.25 2.25 0 0 1 3.75 18V7.5A2.25 2.25 0 0 1 6 5.25h12a2.25 2.25 0 0 1 2.25 2.25v2.25H3.75M8.25 3v3.75M15.75 3v3.75" />
      <circle cx="16.75" cy="16.75" r="4.25" />
      <path d="M16.75 14.75v2.1l1.4.9" />
    </>,
  ),
  Clock: glyph(
    'Clock',
    <>
      <circle cx="12" cy="12" r="8.25" />
      <path d="M12 7.25V12l3.25 2" />
    </>,
  ),
  IdCard: glyph(
    'IdCard',
    <>
      <rect x="2.25" y="5.25" width="19.5" height="13.5" rx="2.25" />
      <circle cx="8.25" cy="10.25" r="1.9" />
      <path d="M5.25 15.75a3 2.4 0 0 1 6 0M14.25 9.75h4.5M14.25 14.25h3" />
    </>,
  ),
  Braces: glyph(
    'Braces',
    <path d="M9.75 3.75H9A2.25 2.25 0 0 0 6.75 6v3.4c0 1.45-.8 2.3-2.25 2.6 1.45.3 2.25 1.15 2.25 2.6V18A2.25 2.25 0 0 0 9 20.25h.75M14.25 3.75H15A2.25 2.25 0 0 1 17.25 6v3.4c0 1.45.8 2.3 2.25 2.6-1.45.3-2.25 1.15-2.25 2.6V18A2.25 2.25 0 0 1 15 20.25h-.75" />,
  ),
  Calc: glyph(
    'Calc',
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="2.25" />
      <path d="M15.5 7.4c-2.1-.75-3.3 0-3.65 2l-1 5.2c-.35 1.95-1.4 2.7-3.1 2M8.5 11.25H14" />
    </>,
  ),
  List: glyph(
    'List',
    <>
      <path d="M9 5.25h11.25M9 11.25h11.25M9 17.25h11.25" />
      <g fill="currentColor" stroke="none">
        <circle cx="4.75" cy="5.25" r="1.25" />
        <circle cx="4.75" cy="11.25" r="1.25" />
        <circle cx="4.75" cy="17.25" r="1.25" />
      </g>
    </>,
  ),
  Link: glyph(
    'Link',
    <path d="m9.4 14.6 5.2-5.2M10.5 7.3l1.7-1.7a4.38 4.38 0 0 1 6.2 6.2l-1.7 1.7M13.5 16.7l-1.7 1.7a4.38 4.38 0 0 1-6.2-6.2l1.7-1.7" />,
  ),
  ExternalLink: glyph(
    'ExternalLink',
    <path d="M11.25 5.25H6A2.25 2.25 0 0 0 3.75 7.5V18A2.25 2.25 0 0 0 6 20.25h10.5A2.25 2.25 0 0 0 18.75 18v-5.25M14.25 3.75h6v6M20.25 3.75l-9 9" />,
  ),
  Origin: glyph(
    'Origin',
    <path d="M3.75 11.25 12 4l8.25 7.25M5.25 9.95V18a2.25 2.25 0 0 0 2.25 2.25h9A2.25 2.25 0 0 0 18.75 18V9.95M9.75 20.25v-6h4.5v6" />,
  ),
};
