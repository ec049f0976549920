/*
 * Renders a form with a password and its confirmation, saves the password through the back end,
 * then moves on to the fallback module. PasswordChoiceContext selects between two versions of the
 * page: with 'new' it shows the wording for a replaced password and looks up the assistant
 * credentials that stay in force, otherwise it greets the person by firm and role. The firm, the
 * role and the credentials come from separate queries that only feed texts, so the form is usable
 * before they answer and also when they fail.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useContext, useState } from 'react';
import { useNavigate } from 'react-router';
import { current_user_id, get_role, set_invited_password } from '#renderer/app/backend/auth.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { read_invite_firm_name } from '#renderer/app/clients/tenant-name.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import { list_mcp_credentials } from '#renderer/settings/mcp/mcp-client.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { AuthField } from './auth-card.tsx';
import { password_is_valid } from './password-checks.ts';
import { PasswordChoiceContext } from './password-choice.ts';
import { PasswordRulesList } from './password-rules.tsx';
import { useOperation } from './use-operation.ts';

/**
 * A role outside this table reads as undefined, and welcome_text then falls back to the greeting
 * that names no role.
 */
const ROLE_LABELS: Record<string, TextKey | undefined> = {
  admin: 'app.auth.accept_invite.role_admin',
  membre: 'app.auth.accept_invite.role_member',
};

/** Where an invited member chooses a password and so finishes joining the firm, and a member replaces a forgotten one. */
export function AcceptInvitePage() {
  const t = useTranslate();
  const navigate = useNavigate();
  const [password, set_password] = useState('');
  const [confirmation, set_confirmation] = useState('');
  const staleTime = QUERY_FRESHNESS.referentiel;
  const firm = useQuery({ queryKey: ['tenant-name'], queryFn: read_invite_firm_name, staleTime }).data;
  const role = useQuery({ queryKey: ['accept-invite-role'], queryFn: get_role, staleTime }).data;
  const is_new = useContext(PasswordChoiceContext) === 'new';
  // Requested only when a password is being replaced; for a joining member this page sends no such
  // request.
  const assistants = useQuery({ queryKey: ['kept-assistants'], queryFn: read_kept_assistants, enabled: is_new }).data;
  const welcome = is_new ? t('app.auth.accept_invite.new_password_help') : welcome_text(role, t);
  // The text can change after the first render, when the role arrives, so the change is announced,
  // politely, without cutting off what is being read.
  useAnnounceOnChange(welcome, 'polite');

  const save = useOperation(
    useCallback(async () => {
      // The order matters: if the password is refused this throws, the navigation is skipped, and
      // the page stays to show save.error.
      await set_invited_password(password);
      // Replacing the history entry keeps the Back button from returning to this form once the
      // password is set.
      await navigate(FALLBACK_MODULE_PATH, { replace: true });
    }, [password, navigate]),
  );

  const is_valid = password_is_valid(password);
  // An empty confirmation isn't reported as a mismatch, though it still blocks submission below.
  // With the password 'Abcdefghijk1', the confirmation 'Abc' makes this true, while '' leaves it
  // false.
  const differs = confirmation !== '' && confirmation !== password;
  const can_submit = is_valid && confirmation === password && !save.is_running;
  return (
    <section data-slot="accept-invite" className="mx-auto flex w-full max-w-[32rem] flex-col gap-5 p-5">
      <header className="flex flex-col gap-2">
        <h1 className="wrap-anywhere font-semibold font-serif text-h2 leading-heading">
          {is_new ? t('app.auth.accept_invite.new_password') : join_title(firm, t)}
        </h1>
        <p className="text-text-secondary">{welcome}</p>
        {assistants && (
          <InlineAlert tone="warning" slot="accept-invite-assistants">
            {t('app.auth.accept_invite.kept_assistants', { names: assistants })}
          </InlineAlert>
        )}
      </header>
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          // Tests the same condition that disables the button, so a submit event can't start a
          // second save while one is running.
          if (can_submit) void save.start();
        }}
      >
        <AuthField
          id="accept-password"
          label={t('app.auth.common.password')}
          required_mark
          autoFocus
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
            {t('app.auth.accept_invite.failed', {
              message: save.error instanceof Error ? save.error.message.replace(/\.$/, '') : '',
            })}
          </InlineAlert>
        )}
        <Button type="submit" variant="primary" disabled={!can_submit}>
          {t(save.is_running ? 'app.auth.accept_invite.pending' : 'app.auth.accept_invite.submit')}
        </Button>
      </form>
    </section>
  );
}

/**
 * A firm name that is still loading, null or empty gives the general title, so the heading is
 * never blank.
 */
const join_title = (firm: string | null | undefined, t: Translate) =>
  firm ? t('app.auth.accept_invite.title_firm', { firm }) : t('app.auth.accept_invite.title');

/** The person's own credentials for assistants, which a new password doesn't end. Null without any. */
async function read_kept_assistants(): Promise<string | null> {
  // The two requests don't depend on each other and run together. A list that comes back with ok
  // false gives null, while a rejected promise fails the query; in both cases there is no text to
  // warn with.
  const [credentials, user_id] = await Promise.all([list_mcp_credentials(), current_user_id()]);
  if (!credentials.ok) return null;
  const kept = credentials.value.filter((credential) => credential.user_id === user_id && !credential.revoked_at);
  // A credential without a label is named by its identifiant: labels 'Laptop' and '' with the
  // identifiant 'x2' give 'Laptop, x2'. When nothing is kept the join is '', which becomes null.
  return kept.map(({ label, identifiant }) => label || identifiant).join(', ') || null;
}

/**
 * The role label is translated first and then placed in the translated sentence, so 'membre'
 * passes through role_member into welcome_role.
 */
function welcome_text(role: string | null | undefined, t: Translate): string {
  const label = role ? ROLE_LABELS[role] : undefined;
  return label ? t('app.auth.accept_invite.welcome_role', { role: t(label) }) : t('app.auth.accept_invite.welcome');
}
