/*
 * Shows the account menu and gathers what it needs from separate sources: the session for the
 * email, the tenant name for the firm, and the update state for a pending installation. An update
 * changes three things together: the label of the button, the dot on it and an extra item in the
 * menu. Installing goes through the leave question first, and signing out has a question of its
 * own.
 */
import { useEffect, useState } from 'react';
import { read_current_session } from '#renderer/app/backend/auth.ts';
import { useTenantName } from '#renderer/app/clients/tenant-name.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { useSignOut } from '#renderer/shell/state/sign-out.tsx';
import { useLeaveQuestion } from '#renderer/shell/state/unsaved-edits-dialog.tsx';
import { useMiseAJour } from '#renderer/shell/workspace/update-state.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { email_initials } from './email-initials.ts';

/**
 * Shared by the square of the button and the initials in the menu; each adds its own size.
 */
const ACCENT_SQUARE_CLASSES = 'flex shrink-0 items-center justify-center rounded-md bg-accent text-text-inverse';

/** The account button: who is signed in and for which firm, the settings, a pending update, and signing out. */
export function UserMenu() {
  const t = useTranslate();
  const { openSettings } = useShellActions();
  const email = useUserEmail();
  const firm = useTenantName();
  const { annonce, installer, installation_en_cours } = useMiseAJour();
  // Stays falsy until there is both an announcement and a way to install it, so an announcement
  // alone shows neither the dot nor the item. The version may be null even then.
  const update = annonce && installer && { version: annonce.version, install: installer };
  // The installation is passed to leave as a callback instead of being called directly, so that
  // leave decides when it runs.
  const { leave, question } = useLeaveQuestion();
  const signing_out = useSignOut();

  // Both questions are rendered beside the menu's content, not inside it, so they do not depend on
  // the content staying mounted once an item has been picked.
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        data-slot="user-button"
        aria-label={t(update ? 'core.user_menu.account_update_ready' : 'core.user_menu.account')}
        className={merge_classes(icon_button_classes(), 'relative [&_svg]:size-4')}
      >
        <span className={`size-[26px] ${ACCENT_SQUARE_CLASSES}`}>
          <Icon.User />
        </span>
        {update && (
          <span
            data-slot="user-update-dot"
            aria-hidden="true"
            className="absolute top-0.5 right-0.5 size-2 rounded-full bg-error ring-2 ring-surface-frame"
          />
        )}
      </DropdownMenu.Trigger>
      <DropdownMenu.Content side="right" align="end" sideOffset={8} className="max-w-[22rem]">
        <Identity email={email} firm={firm} />
        <DropdownMenu.Separator />
        <DropdownMenu.Item onSelect={() => openSettings()}>
          <Icon.Cog className="size-4 text-text-secondary" />
          {t('core.user_menu.settings')}
        </DropdownMenu.Item>
        <DropdownMenu.Separator />
        {update && (
          <>
            <UpdateItem
              version={update.version}
              isInstalling={installation_en_cours}
              onInstall={() => leave(update.install)}
            />
            <DropdownMenu.Separator />
          </>
        )}
        <DropdownMenu.Item data-slot="user-sign-out" onSelect={signing_out.sign_out}>
          <Icon.LogOut className="size-4 text-text-secondary" />
          {t('core.user_menu.sign_out')}
        </DropdownMenu.Item>
      </DropdownMenu.Content>
      {question}
      {signing_out.question}
    </DropdownMenu.Root>
  );
}

/**
 * Null stands for two cases that the caller cannot tell apart: the session has not been read yet,
 * or it has no email. The session is read once per mount.
 */
function useUserEmail(): string | null {
  const [email, set_email] = useState<string | null>(null);
  useEffect(() => {
    // Each run of the effect has its own flag. The cleanup clears it, so an answer that arrives
    // after unmounting is dropped.
    let is_mounted = true;
    // The address is put in lower case here, so the initials, the text and its tooltip all start
    // from the same form.
    void read_current_session().then((session) => is_mounted && set_email(session?.user.email?.toLowerCase() ?? null));
    return () => {
      is_mounted = false;
    };
  }, []);
  return email;
}

/**
 * Either line is left out when its value is null or empty, but the initials square is always
 * drawn, so email_initials has to accept null. The titles give the full text where the line is
 * truncated.
 */
function Identity({ email, firm }: { email: string | null; firm: string | null }) {
  return (
    <div data-slot="user-identity" className="flex items-center gap-2 p-2">
      <span data-slot="user-initials" className={`size-6 font-semibold text-meta ${ACCENT_SQUARE_CLASSES}`}>
        {email_initials(email)}
      </span>
      <div className="min-w-0">
        {email && (
          <p data-slot="user-email" title={email} className="truncate font-medium">
            {email}
          </p>
        )}
        {firm && (
          <p data-slot="user-tenant" title={firm} className="flex items-center gap-1 text-meta text-text-secondary">
            <Icon.Building className="size-3.5" />
            <span className="truncate">{firm}</span>
          </p>
        )}
      </div>
    </div>
  );
}

type UpdateItemProps = { version: string | null; isInstalling: boolean; onInstall: () => void };

/**
 * While an installation runs, the item stays in the menu but is disabled, so it cannot be started
 * twice from here, and a progress text with a hint replaces the offer.
 */
function UpdateItem({ version, isInstalling, onInstall }: UpdateItemProps) {
  const t = useTranslate();
  // Without a version the offer uses a text that has no placeholder for it.
  const offer = version ? t('core.user_menu.install_update_version', { version }) : t('core.user_menu.install_update');
  return (
    <DropdownMenu.Item
      data-slot="user-update"
      disabled={isInstalling}
      onSelect={() => onInstall()}
      className="text-accent"
    >
      <Icon.Refresh className="size-4" />
      <span className="min-w-0 py-0.5">
        {isInstalling ? t('core.user_menu.install_in_progress') : offer}
        {isInstalling && <span className="block text-meta">{t('core.user_menu.install_in_progress_hint')}</span>}
      </span>
    </DropdownMenu.Item>
  );
}
