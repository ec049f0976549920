/*
 * Turns a process declaration and the caller's context record into the text of a confirmation.
 * Context values are looked up by name: context_text reads one string, context_message fills a
 * declared message, and context_entries reads a list of records. confirmation_details combines all
 * three into paragraphs followed by a bullet list.
 */
import type { ReactNode } from 'react';
import type { ConfirmedProcess, ProcessContext } from '#renderer/core/processes/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { declared_key, describe_message } from '#renderer/i18n/translate.ts';
import type { DescriptionPart } from '#renderer/manifest/types/projection.ts';

/**
 * A value that is not a string, such as a number, counts as absent, so callers can chain fallbacks
 * with `??`. An empty string is still returned and stops such a chain.
 */
export function context_text(context: ProcessContext, name: string | undefined): string | undefined {
  const value = name === undefined ? undefined : context[name];
  return typeof value === 'string' ? value : undefined;
}

/** A declared message whose placeholders are filled from the context. */
export function context_message({ key, params = {}, strong_params = [] }: DescriptionPart, context: ProcessContext) {
  // `params` maps a placeholder to a context key. These pairs are spread after the context's own
  // entries, so they win on a shared name: with params { count: 'total' } and a context of {
  // total: 3, count: 9 }, `count` becomes 3.
  const named = Object.entries(params).map(([name, context_key]) => [name, context[context_key]] as const);
  // Numbers stay numbers: `count` selects the plural form.
  const values = Object.fromEntries(
    [...Object.entries(context), ...named].map(([name, value]) => [
      name,
      typeof value === 'number' ? value : String(value ?? ''),
    ]),
  );
  const strong = strong_params.map((name) => [
    name,
    <strong key={name} className="font-semibold text-text-primary">
      {values[name]}
    </strong>,
  ]);
  return <Message value={describe_message(declared_key(key), values)} parametres={Object.fromEntries(strong)} />;
}

/** The paragraphs and the list under a confirmation's description; null when there are none. */
export function confirmation_details(process: ConfirmedProcess, context: ProcessContext): ReactNode {
  const { description_parts = [], presentation = {} } = process;
  // `when` names a context key, and the part stays for a truthy value: false, 0, an empty string
  // or a missing key hides it.
  const parts = description_parts.filter(({ when }) => when === undefined || context[when]);
  const lines = context_entries(context, presentation.detail_lines_context, 'text');
  const items = context_entries(context, presentation.list_context, 'label');
  const trailing = context_text(context, presentation.trailing_context);
  // `trailing` is left out of the sum because it is drawn inside the list: without items it does
  // not appear at all.
  if (parts.length + lines.length + items.length === 0) return null;
  return (
    <>
      {parts.map((part) => (
        <p key={part.key} data-slot={part.slot}>
          {context_message(part, context)}
        </p>
      ))}
      {lines.map(({ key, text, slot }) => (
        <p key={key} data-slot={slot}>
          {text}
        </p>
      ))}
      {items.length > 0 && (
        <ul className="flex list-disc flex-col gap-1 ps-4 wrap-break-word">
          {items.map(({ key, text }) => (
            <li key={key}>{text}</li>
          ))}
          {trailing && <li className="list-none">{trailing}</li>}
        </ul>
      )}
    </>
  );
}

function context_entries(context: ProcessContext, name: string | undefined, text_key: 'text' | 'label') {
  const list = name === undefined ? undefined : context[name];
  // A missing or non-list value gives no entries. An entry is dropped unless both its key and its
  // text are strings, so { key: 'a', label: 3 } yields nothing, while a missing slot is accepted.
  return (is_list(list) ? list : []).filter(is_record).flatMap((entry) => {
    const key = context_text(entry, 'key');
    const text = context_text(entry, text_key);
    return key === undefined || text === undefined ? [] : [{ key, text, slot: context_text(entry, 'slot') }];
  });
}
