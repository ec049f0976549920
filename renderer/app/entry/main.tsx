import '#renderer/ui/tokens.css';
import { StrictMode, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import '#renderer/app/backend/client.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const LazyApp = lazy_component(async () => (await import('#renderer/app/root/app-root.tsx')).default);

const root = document.getElementById('root');
if (!root) throw new Error('Élément #root introuvable dans le DOM');

createRoot(root).render(
  <StrictMode>
    <ScopedErrorBoundary>
      <Suspense fallback={null}>
        <LazyApp />
      </Suspense>
    </ScopedErrorBoundary>
  </StrictMode>,
);
