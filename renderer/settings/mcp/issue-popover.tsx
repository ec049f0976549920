import { useMutation } from '@tanstack/react-query';
import { type FormEvent, useId, useState } from 'react';
import { MCP_LABEL_MAX } from '#contract/firm/mcp-credentials.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';
import { check_mcp_label } from './mcp-client.ts';
import { NOTE_CLASSES } from './note-classes.ts';
import { SecretRefusal } from './secret-refusal.tsx';

const LABEL_FIELD = 'mcp-libelle';

/** Creates a credential. `onIssue` must not resolve to the secret: the mutation cache would keep it. */
export function IssuePopover({ onIssue }: { onIssue: (label: string | undefined, key: string) => Promise<void> }) {
  const t = useTranslate();
  const hint_id = useId();
  const [open, set_open] = useState(false);
  const [typed, set_typed] = useState('');
  const [creation_key, set_creation_key] = useState(() => crypto.randomUUID());
  const issue = useMutation({
    mutationFn: (label: string | undefined) => onIssue(label, creation_key),
    onSuccess: () => change_open(false),
  });
  const checked = check_mcp_label(typed);
  const name = t('settings.mcp_settings.create_mcp_identifier');
  const title = t('settings.mcp_settings.create_identifier');

  function change_open(next: boolean) {
    set_open(next);
    if (next) return;
    set_typed('');
    set_creation_key(crypto.randomUUID());
    if (issue.isError) issue.reset();
  }
  const { request_close, question } = useCloseQuestion({
    has_input: typed.trim() !== '',
    busy: issue.isPending,
    onClose: () => change_open(false),
  });
  function submit(event: FormEvent) {
    event.preventDefault();
    if (checked.ok && !issue.isPending) issue.mutate(checked.label);
  }

  return (
    <Popover.Root open={open} onOpenChange={(next) => (next ? change_open(true) : request_close())}>
      <Popover.Trigger asChild>
        <PrimaryAction data-slot="mcp-credential-add" aria-label={name} title={title}>
          <Icon.Plus />
        </PrimaryAction>
      </Popover.Trigger>
      <Popover.Content align="end" aria-label={name} aria-labelledby={undefined} className="w-[22rem]">
        <Popover.Header>{title}</Popover.Header>
        <form data-slot="mcp-emission" onSubmit={submit} className="flex flex-col gap-2">
          <Label.Root htmlFor={LABEL_FIELD}>{t('settings.mcp_settings.label')}</Label.Root>
          <Input
            id={LABEL_FIELD}
            data-slot={LABEL_FIELD}
            autoComplete="off"
            aria-describedby={hint_id}
            aria-invalid={!checked.ok}
            placeholder={t('settings.mcp_settings.assistant_example_placeholder')}
            value={typed}
            onChange={(event) => set_typed(event.target.value)}
          />
          <p id={hint_id} className={NOTE_CLASSES}>
            {t('settings.mcp_settings.identifier_label_hint', { max: MCP_LABEL_MAX })}
          </p>
          {!checked.ok && (
            <InlineAlert tone="error" slot="mcp-libelle-refus">
              {checked.motif}
            </InlineAlert>
          )}
          {issue.error && <SecretRefusal error={issue.error} slot="mcp-emission-erreur" onSignIn={issue.reset} />}
          <Button
            type="submit"
            variant="primary"
            data-slot="mcp-emettre"
            disabled={!checked.ok || issue.isPending}
            className="self-end"
          >
            {t(issue.isPending ? 'settings.mcp_settings.creating' : 'settings.mcp_settings.create')}
          </Button>
        </form>
        {question}
      </Popover.Content>
    </Popover.Root>
  );
}
