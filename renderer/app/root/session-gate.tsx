import { lazy, Suspense, useState } from 'react';
import { session_company_id } from '#renderer/app/backend/auth.ts';
import { address_arrival } from '#renderer/app/backend/client.ts';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';
import { LoginForm } from '#renderer/app/session/login-form.tsx';
import { PreSessionShell } from '#renderer/app/session/pre-session-shell.tsx';
import { SignUpForm } from '#renderer/app/session/sign-up-form.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useAbsentBackEnd } from './use-absent-back-end.ts';
import { useSession } from './use-session.ts';

const SignedInTree = lazy(() => import('./signed-in-tree.tsx'));

/** Shows the splash, the sign-in screens or the application, by who is signed in. */
export function SessionGate() {
  const [view, set_view] = useState<'login' | 'signup'>('login');
  const { session, ready } = useSession(() => set_view('login'));
  const is_back_end_absent = useAbsentBackEnd(!ready);

  if (session) {
    return (
      <CompanyIdProvider company_id={session_company_id(session)}>
        <Suspense fallback={<Splash />}>
          <SignedInTree />
        </Suspense>
      </CompanyIdProvider>
    );
  }
  if (is_back_end_absent) return <BackEndAbsent />;
  if (!ready) return <Splash />;
  return (
    <PreSessionShell>
      {view === 'signup' ? (
        <SignUpForm onSwitchToLogin={() => set_view('login')} />
      ) : (
        <LoginForm onSwitchToSignUp={() => set_view('signup')} notice={<RefusedLink />} />
      )}
    </PreSessionShell>
  );
}

function Splash() {
  const t = useTranslate();
  return (
    <PreSessionShell>
      <div data-slot="auth-splash" role="status" aria-busy="true" aria-live="polite" className="h-full bg-surface-core">
        <span className="sr-only">{t('app.session.loading')}</span>
      </div>
    </PreSessionShell>
  );
}

function BackEndAbsent() {
  const t = useTranslate();
  return (
    <PreSessionShell>
      <div data-slot="back-end-absent" role="alert" className="flex h-full items-center justify-center">
        <EmptyState title={t('app.session.unreachable_title')} description={t('app.session.unreachable')} />
      </div>
    </PreSessionShell>
  );
}

/** Who comes by a link that no longer works reads why, once. */
function RefusedLink() {
  const t = useTranslate();
  if (address_arrival?.kind !== 'refused_link') return null;
  return (
    <InlineAlert tone="warning" slot="refused-link">
      {t('app.session.link_expired')}
    </InlineAlert>
  );
}
