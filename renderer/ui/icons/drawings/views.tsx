import { glyph } from '../icon-base.tsx';

/** The forms a view can take. */
export const VIEW_GLYPHS = {
  Table: glyph(
    'Table',
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="2.25" />
      <path d="M3.75 8.25h16.5M3.75 14.25h16.5M9.75 8.25v12" />
    </>,
  ),
  Kanban: glyph(
    'Kanban',
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="2.25" />
      <path d="M8.25 7.5v9M12 7.5v4.5M15.75 7.5v6.75" />
    </>,
  ),
  Gallery: glyph(
    'Gallery',
    <>
      <rect x="3.75" y="3.75" width="6" height="6" rx="1.5" />
      <rect x="14.25" y="3.75" width="6" height="6" rx="1.5" />
      <rect x="3.75" y="14.25" width="6" height="6" rx="1.5" />
      <rect x="14.25" y="14.25" width="6" height="6" rx="1.5" />
    </>,
  ),
  Timeline: glyph(
    'Timeline',
    <>
      <path d="M3.75 3.75v16.5" />
      <g fill="currentColor" stroke="none">
        <rect x="7.5" y="4.5" width="7.5" height="3" rx="1.5" />
        <rect x="10.5" y="10.5" width="7.5" height="3" rx="1.5" />
        <rect x="13.5" y="16.5" width="7.5" height="3" rx="1.5" />
      </g>
    </>,
  ),
  LineChart: glyph(
    'LineChart',
    <path d="M3.75 3.75V18A2.25 2.25 0 0 0 6 20.25h14.25M7.5 14.25l3.75-4.5 3.75 3 5.25-6.75" />,
  ),
  BarChart: glyph(
    'BarChart',
    <path d="M3.75 3.75V18A2.25 2.25 0 0 0 6 20.25h14.25M8.25 16.5v-3.75M12.75 16.5V6.75M17.25 16.5v-6.75" />,
  ),
  Stat: glyph(
    'Stat',
    <>
      <rect x="2.25" y="5.25" width="19.5" height="13.5" rx="2.25" />
      <rect x="5.25" y="8.25" width="7.5" height="4.5" rx="1" fill="currentColor" stroke="none" />
      <path d="M6 15.75h9.75" />
    </>,
  ),
  Columns: glyph(
    'Columns',
    <>
      <rect x="3.75" y="3.75" width="6" height="16.5" rx="1.5" />
      <rect x="14.25" y="3.75" width="6" height="16.5" rx="1.5" />
    </>,
  ),
  Columns3: glyph(
    'Columns3',
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="2.25" />
      <path d="M9.75 3.75v16.5M14.25 3.75v16.5" />
    </>,
  ),
  Template: glyph(
    'Template',
    <>
      <rect x="5.25" y="2.25" width="13.5" height="19.5" rx="2.25" />
      <path d="M8.25 6.75h7.5M8.25 11.25h5.25M8.25 15.75h3" />
    </>,
  ),
};
