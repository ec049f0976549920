import type { ComponentType } from 'react';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import type { ViewTemplate } from '../model/types.ts';
import type { TemplateProps } from './types.ts';

const LazyChartView = lazy_component<TemplateProps>(async () => (await import('./chart-view.tsx')).ChartView);

/** The templates other than the table, each loaded on first use. A name without an entry is shown as a table. */
export const TEMPLATE_VIEWS: Partial<Record<ViewTemplate, ComponentType<TemplateProps>>> = {
  kanban: lazy_component<TemplateProps>(async () => (await import('./kanban-view.tsx')).KanbanView),
  gallery: lazy_component<TemplateProps>(async () => (await import('./gallery-view.tsx')).GalleryView),
  calendar: lazy_component<TemplateProps>(async () => (await import('./calendar-view.tsx')).CalendarView),
  timeline: lazy_component<TemplateProps>(async () => (await import('./timeline-view.tsx')).TimelineView),
  line: LazyChartView,
  bars: LazyChartView,
  stat: lazy_component<TemplateProps>(async () => (await import('./stat-view.tsx')).StatView),
};
