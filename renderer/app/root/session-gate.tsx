/*
 * Decides what the page shows before and after sign-in. The session, the state of the back end and
 * the link through which the page was opened are read first, then a fixed order of returns picks
 * one screen: the question about a link, the application, the notice of an absent back end, the
 * splash, or a form. The order matters, since several of these conditions can hold at once.
 */
import { Suspense, useEffect, useState } from 'react';
import { password_to_choose, session_company_id } from '#renderer/app/backend/auth.ts';
import { address_arrival } from '#renderer/app/backend/client.ts';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';
import { LoginForm } from '#renderer/app/session/login-form.tsx';
import { PasswordChoiceContext } from '#renderer/app/session/password-choice.ts';
import { PreSessionShell } from '#renderer/app/session/pre-session-shell.tsx';
import { SignUpForm } from '#renderer/app/session/sign-up-form.tsx';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { RefusedLinkAlert, RefusedLinkToast } from './refused-link.tsx';
import { useAbsentBackEnd } from './use-absent-back-end.ts';
import { useSession } from './use-session.ts';

/**
 * Shared by the early load during the form and by the lazy component, so that both ask for the
 * same module and it is fetched once.
 */
const load_signed_in_tree = () => import('./signed-in-tree.tsx');
const SignedInTree = lazy_component(async () => (await load_signed_in_tree()).default);
const LinkQuestion = lazy_component(async () => (await import('#renderer/app/session/link-question.tsx')).LinkQuestion);

/** Shows the splash, the sign-in screens or the application, by who is signed in. */
export function SessionGate() {
  const [view, set_view] = useState<'login' | 'signup'>('login');
  const state = useSession(() => set_view('login'));
  const is_back_end_absent = useAbsentBackEnd(state);
  // The arrival is split in two at the start: a refused link becomes a message in `refusal`, and
  // any other becomes a question to answer. Neither is read from the address again.
  const [link, set_link] = useState(address_arrival?.kind === 'refused_link' ? null : address_arrival);
  const [refusal, set_refusal] = useState<TextKey | null>(
    address_arrival?.kind === 'refused_link' ? 'app.session.link_expired' : null,
  );

  const { session, ready } = state;
  const shows_form = ready && !session && !link;
  // Remembers that a form was up, where the refusal can be shown as an alert. After the sign-in
  // the toast is then left out, and appears only for someone who was signed in from the start.
  const [has_shown_form, set_has_shown_form] = useState(false);
  useEffect(() => {
    if (!shows_form) return;
    set_has_shown_form(true);
    // The application loads while the form is filled in, once the form itself is complete. If that fails, it is tried
    // again after the sign-in.
    document.fonts.ready.then(load_signed_in_tree).catch(() => undefined);
  }, [shows_form]);

  // Comes before the test on the session, because the question is also put to someone who is
  // already signed in. It waits until the session is known and the back end answers.
  if (link && ready && !is_back_end_absent) {
    return (
      <PreSessionShell>
        <Suspense>
          <LinkQuestion
            link={link}
            signed_in={session?.user.email ?? null}
            onEnd={(reason) => {
              // Without the link, the next render falls through to the application or the form. A
              // null reason clears the message as well.
              set_link(null);
              set_refusal(reason);
            }}
          />
        </Suspense>
      </PreSessionShell>
    );
  }
  if (session) {
    return (
      // The user can change without a sign-out in between: remount, so that nothing of the former one stays on screen.
      <CompanyIdProvider key={session.user.id} company_id={session_company_id(session)}>
        <PasswordChoiceContext value={password_to_choose(session)}>
          <Suspense fallback={<Splash />}>
            <SignedInTree email={session.user.email} />
          </Suspense>
        </PasswordChoiceContext>
        {refusal && !has_shown_form && <RefusedLinkToast reason={refusal} onClose={() => set_refusal(null)} />}
      </CompanyIdProvider>
    );
  }
  // Must precede the splash: the session may still be unsettled while the back end is away, and
  // the splash would then hide the failure.
  if (is_back_end_absent) return <BackEndAbsent />;
  if (!ready) return <Splash />;
  return (
    <PreSessionShell>
      {view === 'signup' ? (
        <SignUpForm onSwitchToLogin={() => set_view('login')} />
      ) : (
        <LoginForm
          onSwitchToSignUp={() => set_view('signup')}
          notice={refusal && <RefusedLinkAlert reason={refusal} />}
        />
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
