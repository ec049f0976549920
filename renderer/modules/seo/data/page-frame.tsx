/*
 * Gives the module's pages a common frame: a check that the module is active, a full-height
 * column, and a loading state for pages whose code arrives late. `SeoLazyPage` puts its lazy
 * boundary inside `seo_page_frame`, which puts its content inside `SeoModuleGate`, so the gate
 * decides first.
 */
import type { ReactNode } from 'react';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { SEO_MODULE_ID } from './sites-tab.ts';

/** The scrolling column of a page. Its blocks keep their height. */
export const SEO_PAGE_CLASSES = 'relative flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto p-4 *:shrink-0';

/**
 * A descriptor and not a translated string, so it can be built once, outside any component.
 */
const LOAD_ERROR = describe_message('seo.explorer_provider.load_error');

/** A tab stays open when the module is switched off: it then says so, and its page reads nothing. */
export function SeoModuleGate({ children }: { children: ReactNode }) {
  const t = useTranslate();
  // While the module is off, `children` is not returned, so those components are not mounted and
  // their hooks and queries don't run.
  if (useModules().isActive(SEO_MODULE_ID)) return children;
  return (
    <div data-slot="seo-module-disabled" className="flex h-full items-center justify-center">
      <EmptyState
        icon={Icon.Globe}
        title={t('seo.module_gate.disabled_title')}
        description={t('seo.module_gate.disabled_description')}
      />
    </div>
  );
}

/**
 * A plain function, not a component: it is called with the content and uses no hook itself.
 */
export function seo_page_frame(content: ReactNode): ReactNode {
  return (
    <SeoModuleGate>
      <div className="flex h-full min-h-0 flex-col">{content}</div>
    </SeoModuleGate>
  );
}

/**
 * With the module off, the lazy child isn't rendered, so its code isn't requested from here.
 */
export function SeoLazyPage({ children }: { children: ReactNode }) {
  return seo_page_frame(
    <LazyBoundary fallback={<SeoPageSkeleton />} errorMessage={LOAD_ERROR}>
      {children}
    </LazyBoundary>,
  );
}

/**
 * The grey bars carry no text, so the role and label tell a screen reader that the page is
 * loading.
 */
export function SeoPageSkeleton() {
  const t = useTranslate();
  return (
    <div role="status" aria-label={t('seo.explorer_provider.loading')} className="flex flex-col gap-3 p-4">
      <Skeleton className="h-6 w-1/3" />
      <Skeleton className="h-4 w-full" />
      <Skeleton className="h-4 w-5/6" />
    </div>
  );
}
