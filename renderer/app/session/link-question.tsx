/*
 * Shows whose account a link opens and signs in only once the reader agrees. The owner is read as
 * soon as the card appears; until that succeeds the submit button serves to retry the reading, and
 * afterwards it follows the link. Before following, it checks whether another window holds unsaved
 * work. The question ends through `end`, whether the link is followed, declined or refused, and
 * only a refusal hands a reason to the parent.
 */
import { useCallback, useEffect, useState } from 'react';
import { clear_address_fragment, INVITATION_ADDRESS } from '#renderer/app/backend/address-arrival.ts';
import {
  follow_link,
  type LinkOwner,
  LinkRefusal,
  type PendingLink,
  read_link_owner,
} from '#renderer/app/backend/link-arrival.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { is_work_unsaved_elsewhere } from '#renderer/ui/unsaved-elsewhere.ts';
import { AuthCard, AuthHeader } from './auth-card.tsx';
import { useOperation } from './use-operation.ts';

const SIGNS_IN = describe_message('app.auth.link.signs_in');

export type LinkQuestionProps = {
  link: PendingLink;
  /** The address of whoever is signed in. */
  signed_in: string | null;
  /** `refusal` says why the link doesn't work. */
  onEnd: (refusal: TextKey | null) => void;
};

/** Asks before a link signs anybody in: it may be somebody else's, and would replace the user of every window. */
export function LinkQuestion({ link, signed_in, onEnd }: LinkQuestionProps) {
  const t = useTranslate();
  const [owner, set_owner] = useState<LinkOwner | null>(null);
  const [is_work_at_risk, set_work_at_risk] = useState(false);
  // Stays false until the owner is known and when nobody is signed in. The same address on both
  // sides replaces nobody, so there is no warning.
  const replaces = owner !== null && signed_in !== null && signed_in !== owner.email;

  const end = useCallback(
    (refusal: TextKey | null) => {
      // The link is taken out of the address before the parent hears of the end, so it isn't left
      // there to be picked up again.
      clear_address_fragment();
      onEnd(refusal);
    },
    [onEnd],
  );
  const arrive = useCallback(() => {
    end(null);
    // Runs after `end` has cleared the fragment, so the invitation address is the one that
    // remains.
    if (link.kind === 'session' && link.is_invitation) window.history.replaceState(null, '', INVITATION_ADDRESS);
  }, [end, link]);
  /** Ends the question if the link is refused; any other failure can be tried again. */
  const attempt = useCallback(
    (work: Promise<void>) =>
      work.catch((error: unknown) => {
        // Rethrowing leaves the failure in the operation's error, which shows the alert and keeps
        // the question open.
        if (!(error instanceof LinkRefusal)) throw error;
        end(error.reason);
      }),
    [end],
  );
  const read = useOperation(useCallback(() => attempt(read_link_owner(link).then(set_owner)), [attempt, link]));
  const follow = useOperation(
    useCallback(async () => {
      if (!owner) return;
      const is_at_risk = await is_work_unsaved_elsewhere(owner.email);
      // Set on every attempt, so the warning goes away when the other window's work has been saved
      // and the reader tries again. While there is a risk the link isn't followed.
      set_work_at_risk(is_at_risk);
      if (!is_at_risk) await attempt(follow_link(link, owner).then(arrive));
    }, [arrive, attempt, link, owner]),
  );
  // A read that has finished or failed is no longer idle. Without the error test, a failure would
  // start the next read at once, over and over, instead of waiting for the reader to press retry.
  const is_idle = !read.is_running && !read.is_done && read.error === undefined;
  useEffect(() => {
    if (is_idle) void read.start();
  }, [is_idle, read.start]);

  const error = read.error ?? follow.error;
  // The form's action depends on the owner: reading while there is none, following once there is
  // one.
  return (
    <AuthCard slot="link-question" onSubmit={owner ? follow.start : read.start}>
      <AuthHeader title={owner?.firm ? t('app.auth.link.title_firm', { firm: owner.firm }) : t('app.auth.link.title')}>
        {owner && (
          <Message value={SIGNS_IN} parametres={{ email: <strong className="wrap-anywhere">{owner.email}</strong> }} />
        )}
      </AuthHeader>
      {replaces && (
        <InlineAlert tone="warning" slot="link-replaces">
          {t('app.auth.link.replaces', { email: signed_in })}
        </InlineAlert>
      )}
      {is_work_at_risk && (
        <InlineAlert tone="error" slot="link-unsaved">
          {t('app.auth.link.unsaved')}
        </InlineAlert>
      )}
      {error !== undefined && (
        <InlineAlert tone="error" slot="link-error">
          {t('app.auth.login.server_unreachable')}
        </InlineAlert>
      )}
      <div className="flex flex-col gap-1">
        <Button type="submit" variant="primary" size="lg" disabled={follow.is_running || (!owner && !read.error)}>
          {t(
            follow.is_running
              ? 'app.auth.login.pending'
              : read.error
                ? 'app.error_boundary.retry'
                : 'app.auth.link.follow',
          )}
        </Button>
        <Button variant="tertiary" size="lg" disabled={follow.is_running} onClick={() => end(null)}>
          {t('app.auth.link.decline')}
        </Button>
      </div>
    </AuthCard>
  );
}
