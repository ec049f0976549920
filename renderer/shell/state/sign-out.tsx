import { type ReactNode, useState } from 'react';
import { auth_sign_out } from '#renderer/app/backend/auth.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { is_work_unsaved_elsewhere } from '#renderer/ui/unsaved-elsewhere.ts';
import { useLeaveQuestion } from './unsaved-edits-dialog.tsx';

/** The page is signed out in any case; a failure only means that the back end was not told. */
const end_session = () => void auth_sign_out().catch((error: unknown) => console.error('Sign out failed', error));

/** Signs out every window of this browser. Asks first if one of them holds something unsaved; render `question`. */
export function useSignOut(): { sign_out: () => void; question: ReactNode } {
  const t = useTranslate();
  const [asks, set_asks] = useState(false);
  const { leave, question } = useLeaveQuestion();
  async function sign_out() {
    if (await is_work_unsaved_elsewhere()) set_asks(true);
    else leave(end_session);
  }
  function confirm() {
    set_asks(false);
    leave(end_session);
  }
  return {
    sign_out: () => void sign_out(),
    question: (
      <>
        {question}
        <DestructiveConfirmDialog
          open={asks}
          onOpenChange={set_asks}
          title={t('core.user_menu.sign_out_title')}
          description={t('core.user_menu.unsaved_elsewhere')}
          confirmLabel={t('core.user_menu.sign_out')}
          confirmIcon={null}
          onConfirm={confirm}
        />
      </>
    ),
  };
}
