import { glyph } from '../icon-base.tsx';

/** What is done to a view: filter, sort, group, colour, search. */
export const TOOL_GLYPHS = {
  Filter: glyph(
    'Filter',
    <path d="M4.9 3.75h14.2a1.15 1.15 0 0 1 .88 1.9L14.25 12.5v4.4a1.5 1.5 0 0 1-.83 1.34l-2.2 1.1a1 1 0 0 1-1.47-.9V12.5L4.02 5.65a1.15 1.15 0 0 1 .88-1.9z" />,
  ),
  FilterBar: glyph('FilterBar', <path d="M3.75 6.75h16.5M6.75 12.75h10.5M9.75 18.75h4.5" />),
  ArrowUpDown: glyph(
    'ArrowUpDown',
    <path d="M8.25 19.5v-15M5.1 7.65 8.25 4.5l3.15 3.15M15.75 4.5v15M12.6 16.35l3.15 3.15 3.15-3.15" />,
  ),
  Group: glyph('Group', <path d="M3.75 3.75h16.5M9.75 8.25h10.5M3.75 15.75h16.5M9.75 20.25h10.5" />),
  Palette: glyph(
    'Palette',
    <>
      <path d="M12 20.6a8.6 8.6 0 1 1 8.6-8.6c0 2.2-1.5 3.4-3.4 3.4h-1.9a1.8 1.8 0 0 0-1.5 2.8c.7 1.1 0 2.4-1.8 2.4z" />
      <g fill="currentColor" stroke="none">
        <circle cx="7.5" cy="12.5" r="1.3" />
        <circle cx="10" cy="8" r="1.3" />
        <circle cx="15" cy="8.5" r="1.3" />
      </g>
    </>,
  ),
  Sliders: glyph(
    'Sliders',
    <>
      <path d="M3.75 6.75h8.25M17.25 6.75h3M3.75 17.25h3M12 17.25h8.25" />
      <circle cx="14.6" cy="6.75" r="2.6" />
      <circle cx="9.4" cy="17.25" r="2.6" />
    </>,
  ),
  Cog: glyph(
    'Cog',
    <>
      <path d="M10.1 4.6l0-.5q.2-1 1.2-1l1.4 0q1 0 1.2 1l0 .5q.2 1 1 1.5l.7 .4q.9 .5 1.8 .1l.5-.2q1-.4 1.5 .5l.7 1.3q.5 .8-.3 1.4l-.5 .4q-.7 .6-.7 1.6l0 .8q0 1 .7 1.6l.5 .4q.8 .6 .3 1.4l-.7 1.3q-.5 .9-1.5 .5l-.5-.2q-.9-.4-1.8 .1l-.7 .4q-.8 .5-1 1.5l0 .5q-.2 1-1.2 1l-1.4 0q-1 0-1.2-1l0-.5q-.2-1-1-1.5l-.7-.4q-.9-.5-1.8-.1l-.5 .2q-1 .4-1.5-.5l-.7-1.3q-.5-.8 .3-1.4l.5-.4q.7-.6 .7-1.6l0-.8q0-1-.7-1.6l-.5-.4q-.8-.6-.3-1.4l.7-1.3q.5-.9 1.5-.5l.5 .2q.9 .4 1.8-.1l.7-.4q.8-.5 1-1.5z" />
      <circle cx="12" cy="12" r="2.6" />
    </>,
  ),
  Eye: glyph(
    'Eye',
    <>
      <path d="M2.4 12C4.9 7.9 8.1 5.8 12 5.8s7.1 2.1 9.6 6.2c-2.5 4.1-5.7 6.2-9.6 6.2S4.9 16.1 2.4 12z" />
      <circle cx="12" cy="12" r="2.75" />
    </>,
  ),
  Pin: glyph('Pin', <path d="M9 5h6M9.75 5v4.5L7 13v1h10v-1l-2.75-3.5V5M12 14v5" />),
  Search: glyph(
    'Search',
    <>
      <circle cx="10.75" cy="10.75" r="6.75" />
      <path d="m15.75 15.75 4.5 4.5" />
    </>,
  ),
  CollapseTree: glyph('CollapseTree', <path d="M3.75 5.25h16.5M12.75 11.25h7.5M12.75 17.25h7.5M3.75 15.75l3-3 3 3" />),
};
