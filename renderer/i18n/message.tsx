import { Fragment, isValidElement, type ReactNode, useMemo } from 'react';
import {
  format_for_message,
  lookup_message,
  type MessageDescriptor,
  type MessageParameters,
  split_at_placeholders,
} from './translate.ts';
import { useLocale } from './use-translate.ts';

export type MessageProps = {
  value: string | MessageDescriptor;
  /** Values of the placeholders, which may be rendered nodes; they win over those of the descriptor. */
  parametres?: MessageParameters;
};

/** Renders a message without a wrapper element, so that it fits inside a paragraph, a label or a button. */
export function Message({ value, parametres }: MessageProps): ReactNode {
  const locale = useLocale();
  return useMemo(() => message_nodes(value, parametres, locale), [value, parametres, locale]);
}

function message_nodes(value: MessageProps['value'], overlay: MessageParameters | undefined, locale: string) {
  if (typeof value === 'string') return value;
  const parameters = { ...value.parametres, ...overlay };

  return split_at_placeholders(lookup_message(value, locale)).map((piece) => {
    if ('text' in piece) return piece.text;
    const { name, position } = piece;
    if (!Object.hasOwn(parameters, name)) return `{${name}}`;
    return <Fragment key={`${name}-${position}`}>{to_node(parameters[name], locale)}</Fragment>;
  });
}

/** Booleans and empty values render nothing, as in JSX. */
function to_node(value: unknown, locale: string): ReactNode {
  if (typeof value === 'number') return format_for_message(value, locale);
  if (typeof value === 'string' || typeof value === 'boolean' || value === null || value === undefined) return value;
  if (isValidElement(value)) return value;
  if (Array.isArray(value)) return value.map((item) => to_node(item, locale));
  return String(value);
}
