import '#renderer/ui/tokens.css';
import { lazy, StrictMode, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import '#renderer/app/backend/client.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';

const LazyApp = lazy(() => import('#renderer/app/root/app-root.tsx'));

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
