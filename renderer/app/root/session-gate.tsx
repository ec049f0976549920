import { Suspense, useState } from 'react';
import { session_company_id } from '#renderer/app/backend/auth.ts';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';
import { LoginForm } from '#renderer/app/session/login-form.tsx';
import { PreSessionShell } from '#renderer/app/session/pre-session-shell.tsx';
import { SignUpForm } from '#renderer/app/session/sign-up-form.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { RefusedLinkAlert, RefusedLinkToast } from './refused-link.tsx';
import { useAbsentBackEnd } from './use-absent-back-end.ts';
import { useSession } from './use-session.ts';

const SignedInTree = lazy_component(async () => (await import('./signed-in-tree.tsx')).default);

/** Shows the splash, the sign-in screens or the application, by who is signed in. */
export function SessionGate() {
  const [view, set_view] = useState<'login' | 'signup'>('login');
  const state = useSession(() => set_view('login'));
  const is_back_end_absent = useAbsentBackEnd(state);

  const { session, ready } = state;
  if (session) {
    return (
      // The user can change without a sign-out in between: remount, so that nothing of the former one stays on screen.
      <CompanyIdProvider key={session.user.id} company_id={session_company_id(session)}>
        <Suspense fallback={<Splash />}>
          <SignedInTree />
        </Suspense>
        <RefusedLinkToast />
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
        <LoginForm onSwitchToSignUp={() => set_view('signup')} notice={<RefusedLinkAlert />} />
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
      <EmptyState
        data-slot="back-end-absent"
        role="alert"
        headingLevel="h1"
        title={t('app.session.unreachable_title')}
        description={t('app.session.unreachable')}
        className="min-h-full"
      />
    </PreSessionShell>
  );
}
