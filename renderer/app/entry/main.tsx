/*
 * Starts the renderer: it chooses between the application and the design gallery, then draws the
 * choice inside an error boundary.
 */
import '#renderer/ui/tokens.css';
import { StrictMode, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import '#renderer/app/backend/client.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { refuse_stray_files } from '#renderer/ui/file-drops.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { is_showcase_mode } from './showcase-mode.ts';

const LazyApp = lazy_component(async () => (await import('#renderer/app/root/app-root.tsx')).default);
/**
 * Both contents are imported on demand, so the one that isn't chosen is not loaded from here.
 */
const LazyGallery = lazy_component(async () => (await import('./gallery.tsx')).load_gallery());
/**
 * Decided once, at start: a later change of the address needs a reload to count.
 */
const Content = is_showcase_mode() ? LazyGallery : LazyApp;

const root = document.getElementById('root');
if (!root) throw new Error('Élément #root introuvable dans le DOM');

refuse_stray_files();
createRoot(root).render(
  <StrictMode>
    <ScopedErrorBoundary>
      <Suspense fallback={null}>
        <Content />
      </Suspense>
    </ScopedErrorBoundary>
  </StrictMode>,
);
