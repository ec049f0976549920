/*
 * Holds the state of a credential write that must be confirmed, and the two dialogs that show it,
 * one for a new secret and one for revocation. Calling `ask` with a row opens the dialog,
 * confirming runs the write with the row's id, and success clears the row, which closes it. A
 * failure leaves the row in place, so the dialog stays open and shows the error.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { credential_name, type McpCredentialRow } from './credential-rows.ts';
import { SecretRefusal } from './secret-refusal.tsx';

/** A write on one credential that waits for a confirmation. `row` is set while its dialog is open. */
export function useConfirmedWrite(write: (id: string) => Promise<void>) {
  const [row, ask] = useState<McpCredentialRow | null>(null);
  // `ask(null)` runs only on success. The error of a failed write stays until `reset` or the next
  // attempt.
  const { mutate, reset, error, isPending } = useMutation({ mutationFn: write, onSuccess: () => ask(null) });
  const dialog = {
    open: row !== null,
    pending: isPending,
    // Does nothing when no row is set, so the write always gets the id of a real row.
    onConfirm: () => row && mutate(row.id),
    onOpenChange(open: boolean) {
      // Closing the dialog now would hide a failure, and the write would look done.
      if (open || isPending) return;
      // The row and the error go together; an error left behind would greet the user in the dialog
      // of the next credential.
      ask(null);
      reset();
    },
  };
  return { row, ask, reset, error, isPending, dialog };
}

/**
 * What the dialogs take as `write`, so the hook and its dialogs can't drift apart.
 */
type ConfirmedWrite = ReturnType<typeof useConfirmedWrite>;

/**
 * On failure `SecretRefusal` receives `reset` as `onSignIn`. That clears the error but not the
 * row, so the dialog stays open for another try.
 */
export function RotationDialog({ write: { row, reset, error, dialog } }: { write: ConfirmedWrite }) {
  const t = useTranslate();
  return (
    <DestructiveConfirmDialog
      {...dialog}
      title={t('settings.mcp_settings.rotate_secret_question')}
      description={
        <RichText
          text="settings.mcp_settings.rotation_description"
          bold={{ new_secret: 'settings.mcp_settings.new_secret', only_once: 'settings.mcp_settings.only_once' }}
          values={{ name: row && credential_name(row) }}
        />
      }
      details={error && <SecretRefusal error={error} slot="mcp-rotation-erreur" onSignIn={reset} />}
      confirmLabel={t('settings.mcp_settings.rotate_secret')}
      confirmVariant="primary"
      confirmIcon={<Icon.Refresh className="size-4" />}
    />
  );
}

/**
 * `isUserKnown` tells whether `a_moi` can be relied on to ask for the phrase; if it is false, none
 * is asked for.
 */
type RevocationDialogProps = { write: ConfirmedWrite; isUserKnown: boolean };

/** A colleague's credential is revoked only after typing its identifier. */
export function RevocationDialog({ write: { row, error, dialog }, isUserKnown }: RevocationDialogProps) {
  const t = useTranslate();
  // For a known user and a row with `a_moi` false and `identifiant` 'abc', the phrase is 'abc'.
  // With `a_moi` true it is undefined, and the dialog gets no phrase to ask for.
  const phrase = isUserKnown && row && !row.a_moi ? row.identifiant : undefined;
  const consequence = t(
    row?.a_moi ? 'settings.mcp_settings.revoke_irreversible_recreate' : 'settings.mcp_settings.other_member_no_warning',
  );
  // The details appear only if there is a phrase to explain or an error to show, and both can
  // appear together.
  return (
    <DestructiveConfirmDialog
      {...dialog}
      title={t('settings.mcp_settings.revoke_question')}
      description={
        <RichText
          text="settings.mcp_settings.revocation_description"
          bold={{ next_request: 'settings.mcp_settings.next_request' }}
          values={{ name: row && credential_name(row), consequence }}
        />
      }
      details={
        (phrase || error) && (
          <>
            {phrase && (
              <p data-slot="mcp-revocation-friction">
                <RichText
                  text="settings.mcp_settings.other_revocation_confirmation"
                  bold={{
                    irreversible: 'settings.mcp_settings.irreversible',
                    no_name: 'settings.mcp_settings.no_name',
                  }}
                />
              </p>
            )}
            {error && (
              <InlineAlert tone="error" slot="mcp-revocation-erreur">
                {error.message}
              </InlineAlert>
            )}
          </>
        )
      }
      confirmPhrase={phrase}
      confirmLabel={t('settings.mcp_settings.revoke')}
      confirmIcon={<Icon.X className="size-4" />}
    />
  );
}
