import type { ReactNode } from 'react';
import { useLocation, useNavigate, useRouteError } from 'react-router';
import { thrown_message } from '#renderer/app/errors/thrown-message.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { useSignOut } from '#renderer/shell/state/sign-out.tsx';
import { useLastingFailure } from '#renderer/shell/workspace/lasting-failure.ts';
import { Button } from '#renderer/ui/button.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { redact_error_text } from '#renderer/ui/redact-error-text.ts';
import { TITLE_BAR_CLASSES } from './app-bar.tsx';
import { WindowControls } from './window-controls.tsx';

/** Holds the frame back until the firm's modules are known. */
export function ModuleFlagsGate({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const modules = useModules();
  const failure = useLastingFailure(modules);
  if (failure === null && !modules.isLoading) return children;
  return (
    <WindowWithoutFrame>
      {failure === null ? (
        <PendingState className="text-center" label={t('settings.modules_settings.loading')} />
      ) : (
        <ErrorState message={failure} retry={modules.retry} />
      )}
    </WindowWithoutFrame>
  );
}

/** The root route's error element: the frame itself, or a provider around it, has failed to render. */
export function FrameFailure() {
  const t = useTranslate();
  const error = useRouteError();
  const location = useLocation();
  const navigate = useNavigate();
  return (
    <WindowWithoutFrame>
      <ErrorState
        message={t('app.error_boundary.title')}
        detail={t('app.error_boundary.hint_root')}
        // The router renders the route again at the next navigation.
        retry={() => navigate(location, { replace: true })}
        retryLabel={t('app.error_boundary.retry')}
        technicalDetail={redact_error_text(thrown_message(error))}
      />
    </WindowWithoutFrame>
  );
}

/** Without the app bar, the user must still be able to move or close the window, and to sign out. */
function WindowWithoutFrame({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const { sign_out, question } = useSignOut();
  return (
    <div data-slot="window-without-frame" className="flex h-dvh flex-col bg-surface-core">
      <header data-band="frame" className={`${TITLE_BAR_CLASSES} justify-end gap-2`}>
        <Button variant="tertiary" size="sm" className="[-webkit-app-region:no-drag]" onClick={sign_out}>
          {t('core.user_menu.sign_out')}
        </Button>
        <WindowControls />
      </header>
      {question}
      <main className="flex min-h-0 flex-1 overflow-y-auto p-4">
        <div className="m-auto w-full max-w-lg">{children}</div>
      </main>
    </div>
  );
}
