import type { ReactNode } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';

type RichTextProps = {
  text: TextKey;
  /** Placeholders that are filled with another text of the catalog, in bold. */
  bold?: Record<string, TextKey>;
  values?: Record<string, ReactNode>;
};

/** A text of the catalog whose placeholders are filled with bold words or with nodes. */
export function RichText({ text, bold = {}, values }: RichTextProps) {
  const t = useTranslate();
  const words = Object.entries(bold).map(([name, key]) => [
    name,
    <strong key={name} className="font-semibold">
      {t(key)}
    </strong>,
  ]);
  return <Message value={describe_message(text)} parametres={{ ...Object.fromEntries(words), ...values }} />;
}
