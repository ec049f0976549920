/*
 * Takes a name in one field and hands it to the caller's create function. The status drives the
 * form: while it is `creating` the field is disabled and a second submit is ignored, a refusal
 * keeps the text and shows an error, and success empties the field and closes. Enter submits and
 * Escape closes.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { InlineCreate } from '#renderer/shell/state/types.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';

type ExplorerInlineCreateProps = { label: string; onCreate: InlineCreate; onClose: () => void };

/** A one-line form that asks for the name of a new item. */
export function ExplorerInlineCreate({ label, onCreate, onClose }: ExplorerInlineCreateProps) {
  const t = useTranslate();
  const error_id = useId();
  const input = useRef<HTMLInputElement>(null);
  // Read in the state initializer, during the first render, because the effect below then moves
  // the focus into the field.
  const [opener] = useState(() => document.activeElement);
  const [text, set_text] = useState('');
  const [status, set_status] = useState<'editing' | 'creating' | 'refused'>('editing');
  // Blanks alone do not count as unsaved, just as `submit` ignores them.
  useUnsavedInput(text.trim() !== '');

  // On opening, and again after a refusal: the field lost the focus while it was disabled.
  useEffect(() => {
    if (status !== 'creating') input.current?.focus();
  }, [status]);

  function close() {
    // The body counts as nowhere, since the focus can land there while the field is disabled. If
    // the user has moved to another element meanwhile, the focus stays there.
    const is_focus_elsewhere = document.activeElement !== input.current && document.activeElement !== document.body;
    if (!is_focus_elsewhere && opener instanceof HTMLElement) opener.focus();
    onClose();
  }

  async function submit() {
    const name = text.trim();
    if (name === '' || status === 'creating') return;
    set_status('creating');
    if (!(await try_create(onCreate, name))) return set_status('refused');
    set_text('');
    set_status('editing');
    close();
  }

  function handle_key(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it: Enter may only accept a
    // suggestion.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter') void submit();
    else close();
  }

  return (
    <div data-slot="explorer-tree-create" className="flex flex-col gap-1 py-1">
      <Input
        ref={input}
        aria-label={label}
        placeholder={label}
        aria-invalid={status === 'refused'}
        aria-describedby={status === 'refused' ? error_id : undefined}
        data-captures-escape=""
        disabled={status === 'creating'}
        value={text}
        onChange={(event) => {
          set_text(event.target.value);
          set_status('editing');
        }}
        onKeyDown={handle_key}
        className="min-h-(--row-h) rounded-sm px-2 py-0.5 text-small -outline-offset-1"
      />
      {status === 'refused' && (
        <InlineAlert
          tone="error"
          slot="explorer-tree-create-error"
          messageId={error_id}
          icon={false}
          className="px-2 py-1"
        >
          {t('core.explorer.create_failed')}
        </InlineAlert>
      )}
    </div>
  );
}

/**
 * A rejection counts as a refusal, like a `false` result, so `submit` never stays in `creating`
 * because of an error.
 */
async function try_create(create: InlineCreate, name: string): Promise<boolean> {
  try {
    return await create(name);
  } catch (error) {
    console.error('[explorateur] création échouée', error);
    return false;
  }
}
