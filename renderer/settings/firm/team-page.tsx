/*
 * Shows the firm's members and its open invitations as two tables, and lets the user invite,
 * resend and revoke. One polled query feeds both tables; its answer is turned into rows in memos,
 * and each write that succeeds invalidates that query instead of editing the rows by hand. Results
 * of invitations and resends, and failures of all writes, go to one shared notice. The invitation
 * form keeps its own fields and receives the write as a promise, so it can tell success, which
 * closes it, from failure, which leaves it open.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { type FormEvent, useId, useMemo, useState } from 'react';
import {
  INVITE_EMAIL_PATTERN,
  type InviteResult,
  type TeamInvitation,
  type TeamMember,
  type TeamResponse,
} from '#contract/firm/team.ts';
import { type FirmRole, read_mailbox_address } from '#renderer/app/backend/auth.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { invite_user, list_team, resend_invitation, revoke_invitation } from '#renderer/app/clients/team.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { MailboxLink } from '#renderer/ui/mailbox-link.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { failure, type Outcome, OutcomeToast, success } from '#renderer/ui/outcome-toast.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';

/**
 * The list is read again every 60 seconds while the page is mounted, which also gives the expiry
 * check in `team_invitation_row` a fresh time to compare with.
 */
const TEAM_POLL_MS = 60_000;

/** What became of the e-mail: it was sent, it waits in the local mail box, or it could not be sent. */
type EmailTexts = readonly [sent: TextKey, kept: TextKey, failed: TextKey];
/**
 * Used when a member is invited again and the answer names no new role. The order of the entries
 * matters: `member_outcome` takes them apart by position.
 */
const PASSWORD_EMAIL: EmailTexts = [
  'settings.team_settings.password_email_sent',
  'settings.team_settings.password_email_kept',
  'settings.team_settings.password_email_failed',
];
/**
 * Used when the invitation changed the role of an existing member; same order as above.
 */
const ROLE_EMAIL: EmailTexts = [
  'settings.team_settings.role_email_sent',
  'settings.team_settings.role_email_kept',
  'settings.team_settings.role_email_failed',
];
/**
 * Titles of the notice by the role the member has now. The `Record` type makes the compiler ask
 * for a text as soon as `FirmRole` gains a value.
 */
const NEW_ROLES: Record<FirmRole, TextKey> = {
  admin: 'settings.team_settings.now_admin',
  membre: 'settings.team_settings.now_member',
};

/**
 * Built once at module level, so the view objects keep their identity from one render to the next.
 */
const MEMBERS = settings_table('settings:equipe-membres', 'settings.team_settings.members_view', {
  sorts: [{ key: 'email', desc: false }],
});
const INVITATIONS = settings_table('settings:equipe-invitations', 'settings.team_settings.invitations_view', {
  sorts: [{ key: 'expires_at', desc: false }],
});
const MEMBER_FIELDS = projection_column_descriptors('settings', 'team_members');
const INVITATION_FIELDS = projection_column_descriptors('settings', 'team_invitations');

/**
 * `user_id` becomes the `id` of the row, so both tables identify their rows by the same property.
 */
function team_member_row({ user_id, email, role, created_at }: TeamResponse['members'][number]) {
  return { id: user_id, email, role, created_at: local_time(created_at) };
}

/**
 * `received_at` is the time in milliseconds at which the list was read, not the current time. The
 * comparison is strict: an invitation that expires at 5000 is 'active' in a list read at 4999 and
 * 'expired' in one read at 5000. A date that can't be parsed gives NaN, which is greater than
 * nothing, so that row is 'expired' too. The comparison needs the raw `expires_at`; only the row
 * gets the local form. The whole invitation travels in the row because resending takes it as its
 * argument.
 */
function team_invitation_row(invitation: TeamInvitation, received_at: number) {
  const { id, email, role, expires_at } = invitation;
  const statut = Date.parse(expires_at) > received_at ? 'active' : 'expired';
  return { id, email, role, statut, expires_at: local_time(expires_at), invitation };
}
/**
 * Narrows free text to a role. Whatever isn't exactly 'admin' becomes 'membre', so an unexpected
 * value never shows up as the higher role.
 */
const firm_role = (role: string): FirmRole => (role === 'admin' ? 'admin' : 'membre');

/**
 * Derived from the function, so a property added to the row reaches the row actions below without
 * a second declaration.
 */
type TeamInvitationRow = ReturnType<typeof team_invitation_row>;

/** The firm's members and open invitations. The back end decides who may change them. */
export function TeamSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const outcome = useNotice<Outcome>();
  // Members and invitations come in one answer, so both tables load, fail and refresh together.
  const team = useQuery({
    queryKey: keys.team,
    staleTime: QUERY_FRESHNESS.temps_reel,
    refetchInterval: TEAM_POLL_MS,
    // `value_or_throw` turns a failed result into an exception, which is what makes the query
    // report an error instead of storing the failure as data.
    queryFn: async () => value_or_throw(await list_team()),
  });
  const read_state = useReadState(team, 'settings.team_settings.load_team_error');
  const { data, dataUpdatedAt } = team;
  const members = useMemo(() => (data?.members ?? []).map(team_member_row), [data]);
  // `dataUpdatedAt` has to be a dependency. When a poll brings equal content, the query keeps the
  // same `data` object and only this time moves on; with `data` alone, an invitation that has
  // expired since would stay 'active'.
  const invitations = useMemo(
    () => (data?.invitations ?? []).map((invitation) => team_invitation_row(invitation, dataUpdatedAt)),
    [data, dataUpdatedAt],
  );

  // The key starts with `keys.team`, so `refresh` invalidates this query as well: invalidation
  // matches by prefix.
  const { data: mailbox } = useQuery({ queryKey: [...keys.team, 'mailbox'], queryFn: read_mailbox_address });

  /** An unsent e-mail is an error unless its link can be copied from the local mail box (null if there is none). */
  function unsent(
    title: TextKey,
    pass_link_on: TextKey,
    email_failed: TextKey = 'settings.team_settings.email_failed',
  ): Outcome {
    if (mailbox !== null) return success(title, pass_link_on);
    const description = describe_message(email_failed);
    return { tone: 'error', title: describe_message(title), description };
  }
  /** A member who is invited again gets another role, or else a link to choose a new password. */
  function member_outcome({ new_role, email_sent }: InviteResult) {
    // With `new_role` 'admin' and `email_sent` true, the title is `now_admin` and the text is
    // `role_email_sent`. Without a new role, the title says that the person is a member already
    // and the texts are those about the password.
    const title = new_role ? NEW_ROLES[new_role] : 'settings.team_settings.already_member';
    const [sent, kept, failed] = new_role ? ROLE_EMAIL : PASSWORD_EMAIL;
    return email_sent ? success(title, sent) : unsent(title, kept, failed);
  }
  // Not awaited: the notice appears at once, and the tables follow when the new list arrives.
  const refresh = () => void client.invalidateQueries({ queryKey: keys.team });
  // Goes along with each resend and is replaced only after one succeeds, so pressing again after a
  // failure sends the same key.
  const [resend_key, set_resend_key] = useState(() => crypto.randomUUID());
  // The address is trimmed here because the form passes it on as typed. `marks` gathers what is
  // left of the invitee, that is `creation_key` and `keeps_role`.
  const invite = useMutation({
    mutationFn: async ({ email, role, ...marks }: Invitee) =>
      value_or_throw(await invite_user(email.trim(), role, marks)),
    onSuccess(invited) {
      const { invitation, email_sent } = invited;
      refresh();
      // No invitation in the answer means that the address belongs to a member, whose outcome has
      // its own texts.
      if (!invitation) return outcome.show(member_outcome(invited));
      outcome.show(
        email_sent
          ? success('settings.team_settings.invitation_created', 'settings.team_settings.invitation_email_sent')
          : unsent('settings.team_settings.invitation_created', 'settings.team_settings.invitation_email_not_sent'),
      );
    },
    // Runs in addition to the rejection of `mutateAsync`: the notice is shown here, and the form
    // only has to stay open.
    onError: (error) => outcome.show(failure('settings.team_settings.invitation_failed', error)),
  });
  // One mutation serves all rows, so its `isPending` disables every resend button while one letter
  // is on its way.
  const resend = useMutation({
    mutationFn: async (invitation: TeamInvitation) =>
      value_or_throw(await resend_invitation(invitation, { creation_key: resend_key })),
    onSuccess({ email_sent }) {
      // The next resend is a new request and needs a new key.
      set_resend_key(crypto.randomUUID());
      refresh();
      outcome.show(
        email_sent
          ? success('settings.team_settings.invitation_resent', 'settings.team_settings.resend_email_sent')
          : unsent('settings.team_settings.invitation_resent', 'settings.team_settings.resend_email_not_sent'),
      );
    },
    onError: (error) => outcome.show(failure('settings.team_settings.resend_failed', error)),
  });
  // Success shows no notice; the list is simply read again.
  const revoke = useMutation({
    mutationFn: async (id: string) => value_or_throw(await revoke_invitation(id)),
    onSuccess: refresh,
    onError: (error) => outcome.show(failure('settings.team_settings.revoke_failed', error)),
  });

  // The titles show a count only once `data` exists, so a list that is still loading isn't
  // announced as zero. The mailbox link appears if invitations are open or if the last invitation
  // went to a member: then `invitation` is null and the list may be empty. Before the first
  // invitation `invite.data` is undefined, which doesn't equal null.
  return (
    <section data-slot="team-settings" className="flex flex-col gap-4">
      <SettingsDataset resourceKind={MEMBERS.resourceKind}>
        <ViewWidget
          {...MEMBERS}
          {...read_state}
          title={
            data
              ? t('settings.team_settings.members_count', { count: members.length })
              : t('settings.team_settings.members_view')
          }
          primaryAction={
            <InviteMemberPopover
              known={[...(data?.members ?? []), ...(data?.invitations ?? [])]}
              pending={invite.isPending}
              onInvite={invite.mutateAsync}
            />
          }
          descriptors={MEMBER_FIELDS}
          data={members}
          bodyHeight="auto"
          emptyTitle={t('settings.team_settings.no_members')}
          emptyDescription={t('settings.team_settings.no_members_help')}
        />
      </SettingsDataset>
      <SettingsDataset resourceKind={INVITATIONS.resourceKind}>
        <ViewWidget<TeamInvitationRow>
          {...INVITATIONS}
          {...read_state}
          title={
            data
              ? t('settings.team_settings.invitations_count', { count: invitations.length })
              : t('settings.team_settings.invitations_view')
          }
          descriptors={INVITATION_FIELDS}
          data={invitations}
          bodyHeight="auto"
          emptyTitle={t('settings.team_settings.no_invitations')}
          emptyDescription={t('settings.team_settings.no_invitations_help')}
          rowActionsCount={1}
          rowActions={({ email, invitation }) => (
            <RowButton
              data-slot="resend-invitation"
              aria-label={t('settings.team_settings.resend_invitation_to', { email })}
              tooltip={t('settings.team_settings.resend_invitation')}
              disabled={resend.isPending}
              onPress={() => resend.mutate(invitation)}
            >
              <Icon.Refresh />
            </RowButton>
          )}
          onDeleteRow={({ id }) => revoke.mutate(id)}
          deleteRowLabel={({ email, statut }) =>
            t(
              statut === 'expired'
                ? 'settings.team_settings.delete_expired_invitation'
                : 'settings.team_settings.revoke_invitation',
              { email },
            )
          }
        />
      </SettingsDataset>
      {mailbox && (invitations.length > 0 || invite.data?.invitation === null) && (
        <p className="text-small text-text-secondary">
          <MailboxLink address={mailbox} />
        </p>
      )}
      <OutcomeToast {...outcome} />
    </section>
  );
}

/** `creation_key` stays the same until the form is closed: whatever is pressed twice then sends one letter. */
type Invitee = { email: string; role: FirmRole; creation_key: string; keeps_role?: string };

type InviteMemberPopoverProps = {
  /** The members, and who is invited already. */
  known: readonly (TeamMember | TeamInvitation)[];
  /**
   * True while an invitation is being sent; it blocks a second submit and changes the label of the
   * button.
   */
  pending: boolean;
  /**
   * Must reject when the invitation fails, because any fulfilled promise closes the form and
   * clears the address.
   */
  onInvite: (invitee: Invitee) => Promise<unknown>;
};

/**
 * Holds the fields of the form and decides which role is offered. Closing clears the address and
 * the mark of a chosen role but keeps `last_role`, so after inviting one admin the next unknown
 * address starts with 'admin' again.
 */
function InviteMemberPopover({ known, pending, onInvite }: InviteMemberPopoverProps) {
  const t = useTranslate();
  const id = useId();
  const [open, set_open] = useState(false);
  const [email, set_email] = useState('');
  const [last_role, set_last_role] = useState<FirmRole>('membre');
  const [is_role_chosen, set_role_chosen] = useState(false);
  const [creation_key, set_creation_key] = useState(() => crypto.randomUUID());
  // Ignores case and outer spaces. The caller lists members before invitations, and `find` takes
  // the first match, so a member wins over an invitation to the same address.
  const invitee = known.find((person) => person.email.toLowerCase() === email.trim().toLowerCase());
  // They keep their role unless another one is chosen for them: the last choice was for somebody else.
  const role = invitee && !is_role_chosen ? firm_role(invitee.role) : last_role;
  const is_complete = INVITE_EMAIL_PATTERN.test(email.trim());
  // Checked by both the button and `submit`.
  const can_send = !pending && is_complete;
  const label = t('settings.team_settings.invite_member');

  // Only closing resets the form. The new key marks the next opening as another request.
  function change_open(next: boolean) {
    set_open(next);
    if (next) return;
    set_email('');
    set_role_chosen(false);
    set_creation_key(crypto.randomUUID());
  }
  // The flag makes the choice win over the role a known person has, and stops `submit` from
  // sending `keeps_role`.
  function choose_role(value: string) {
    set_last_role(firm_role(value));
    set_role_chosen(true);
  }
  // Requests to close from the popover go through `request_close`, while a successful submit calls
  // `change_open` directly, since nothing typed is left to lose.
  const { request_close, question } = useCloseQuestion({
    has_input: email.trim() !== '',
    busy: pending,
    onClose: () => change_open(false),
  });
  // The second handler of `then` takes the rejection, which would otherwise surface as unhandled.
  // As the form isn't closed then, `creation_key` stays and a retry carries the same one.
  function submit(event: FormEvent) {
    event.preventDefault();
    if (!can_send) return;
    // The page reports a failure; the form keeps what was typed.
    onInvite({ email, role, creation_key, keeps_role: is_role_chosen ? undefined : 'yes' }).then(
      () => change_open(false),
      () => undefined,
    );
  }

  // `noValidate` leaves the check of the address to `INVITE_EMAIL_PATTERN` and the hint. The hint
  // about a changed role is for members only, told apart by `user_id`: it appears if a 'membre' is
  // known and 'admin' is selected, not for somebody who is merely invited.
  return (
    <Popover.Root open={open} onOpenChange={(next) => (next ? change_open(true) : request_close())}>
      <Popover.Trigger asChild>
        <PrimaryAction data-slot="team-invite" aria-label={label} title={label}>
          <Icon.Plus />
        </PrimaryAction>
      </Popover.Trigger>
      <Popover.Content align="end" aria-label={label} className="w-[20rem]">
        <form noValidate onSubmit={submit} className="flex flex-col gap-2">
          <Label.Root htmlFor={`${id}-email`}>{t('settings.team_settings.email_to_invite')}</Label.Root>
          <Input
            id={`${id}-email`}
            type="email"
            autoComplete="off"
            placeholder={t('settings.team_settings.email_placeholder')}
            aria-describedby={`${id}-hint`}
            value={email}
            onChange={(event) => set_email(event.target.value)}
          />
          <p id={`${id}-hint`} className="text-meta text-text-secondary empty:hidden">
            {email.trim() !== '' && !is_complete && t('settings.team_settings.email_incomplete')}
            {invitee && 'user_id' in invitee && invitee.role !== role && t('settings.team_settings.role_changes')}
          </p>
          <Label.Root htmlFor={`${id}-role`}>{t('settings.team_settings.role')}</Label.Root>
          <Select.Root value={role} onValueChange={choose_role}>
            <Select.Trigger id={`${id}-role`}>
              <Select.Value />
              <Icon.ChevronDown className="size-4 shrink-0 text-text-secondary" />
            </Select.Trigger>
            <Select.Content>
              <Select.Item value="membre">{t('settings.team_settings.member')}</Select.Item>
              <Select.Item value="admin">{t('settings.team_settings.admin')}</Select.Item>
            </Select.Content>
          </Select.Root>
          <Button type="submit" variant="primary" disabled={!can_send} className="self-end">
            {t(pending ? 'settings.team_settings.sending' : 'settings.team_settings.invite')}
          </Button>
        </form>
        {question}
      </Popover.Content>
    </Popover.Root>
  );
}
