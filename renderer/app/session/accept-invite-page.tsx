import { useQuery } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';
import { get_role, set_invited_password } from '#renderer/app/backend/auth.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { read_invite_firm_name } from '#renderer/app/clients/tenant-name.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { AuthField } from './auth-card.tsx';
import { password_is_valid } from './password-checks.ts';
import { PasswordRulesList } from './password-rules.tsx';
import { useOperation } from './use-operation.ts';

const ROLE_LABELS: Record<string, TextKey | undefined> = {
  admin: 'app.auth.accept_invite.role_admin',
  membre: 'app.auth.accept_invite.role_member',
};

/** Where an invited member chooses a password and so finishes joining the firm. */
export function AcceptInvitePage() {
  const t = useTranslate();
  const navigate = useNavigate();
  const [password, set_password] = useState('');
  const [confirmation, set_confirmation] = useState('');
  const staleTime = QUERY_FRESHNESS.referentiel;
  const firm = useQuery({ queryKey: ['tenant-name'], queryFn: read_invite_firm_name, staleTime }).data;
  const role = useQuery({ queryKey: ['accept-invite-role'], queryFn: get_role, staleTime }).data;
  const welcome = welcome_text(role, t);
  useAnnounceOnChange(welcome, 'polite');

  const save = useOperation(
    useCallback(async () => {
      await set_invited_password(password);
      await navigate(FALLBACK_MODULE_PATH, { replace: true });
    }, [password, navigate]),
  );

  const is_valid = password_is_valid(password);
  const differs = confirmation !== '' && confirmation !== password;
  const can_submit = is_valid && confirmation === password && !save.is_running;
  return (
    <section data-slot="accept-invite" className="mx-auto flex w-full max-w-[32rem] flex-col gap-5 p-5">
      <header className="flex flex-col gap-2">
        <h1 className="wrap-anywhere font-semibold font-serif text-h2 leading-heading">
          {firm ? t('app.auth.accept_invite.title_firm', { firm }) : t('app.auth.accept_invite.title')}
        </h1>
        <p className="text-text-secondary">{welcome}</p>
      </header>
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          if (can_submit) void save.start();
        }}
      >
        <AuthField
          id="accept-password"
          label={t('app.auth.common.password')}
          required_mark
          type="password"
          autoComplete="new-password"
          aria-invalid={password !== '' && !is_valid}
          aria-describedby="accept-password-hint"
          value={password}
          onChange={(event) => set_password(event.target.value)}
          help={<PasswordRulesList id="accept-password-hint" value={password} />}
        />
        <AuthField
          id="accept-confirm"
          label={t('app.auth.common.confirm_password')}
          required_mark
          type="password"
          autoComplete="new-password"
          aria-invalid={differs}
          value={confirmation}
          onChange={(event) => set_confirmation(event.target.value)}
          help={
            differs && (
              <InlineAlert tone="error" slot="accept-invite-mismatch" className="mt-1">
                {t('app.auth.accept_invite.mismatch')}
              </InlineAlert>
            )
          }
        />
        {save.error !== undefined && (
          <InlineAlert tone="error" slot="accept-invite-error">
            {t('app.auth.accept_invite.failed', { message: save.error instanceof Error ? save.error.message : '' })}
          </InlineAlert>
        )}
        <Button type="submit" variant="primary" disabled={!can_submit}>
          {t(save.is_running ? 'app.auth.accept_invite.pending' : 'app.auth.accept_invite.submit')}
        </Button>
      </form>
    </section>
  );
}

function welcome_text(role: string | null | undefined, t: Translate): string {
  const label = role ? ROLE_LABELS[role] : undefined;
  return label ? t('app.auth.accept_invite.welcome_role', { role: t(label) }) : t('app.auth.accept_invite.welcome');
}
