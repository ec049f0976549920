import { Outlet } from 'react-router';
import { auth_sign_out } from '#renderer/app/backend/auth.ts';
import { useTenantName } from '#renderer/app/clients/tenant-name.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { WindowControls } from '#renderer/shell/frame/window-controls.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Logo } from '#renderer/ui/logo.tsx';

/** The title bar around the signed-in screens: whose space this is, and the way out. */
export function SignedInFrame() {
  const t = useTranslate();
  const firm = useTenantName();
  return (
    <div data-slot="signed-in-frame" className="flex h-dvh flex-col bg-surface-core">
      <header
        data-band="frame"
        className="flex h-(--frame) shrink-0 items-center gap-3 border-b border-border-subtle bg-surface-frame px-3 [-webkit-app-region:drag]"
      >
        <Logo className="size-4 shrink-0 text-accent" />
        <span data-slot="firm-name" className="min-w-0 flex-1 truncate font-semibold">
          {firm}
        </span>
        <Button variant="tertiary" size="sm" className="[-webkit-app-region:no-drag]" onClick={sign_out}>
          {t('core.user_menu.sign_out')}
        </Button>
        <WindowControls />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <Outlet />
      </div>
    </div>
  );
}

function sign_out() {
  // The page is signed out in any case; only the back end may not know it yet.
  auth_sign_out().catch((error: unknown) => console.warn('auth: déconnexion non transmise au serveur', error));
}
