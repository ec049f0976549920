import { createContext, type ReactNode, useContext, useState } from 'react';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';

type QuestionDraft = readonly [text: string, change: (text: string) => void];

const QuestionDraftContext = createContext<QuestionDraft | null>(null);

/** Keeps the question being written when the conversation leaves the screen, as a narrow window's drawer does. */
export function QuestionDraftProvider({ children }: { children: ReactNode }) {
  const draft = useState('');
  useUnsavedInput(draft[0].trim() !== '');
  return <QuestionDraftContext value={draft}>{children}</QuestionDraftContext>;
}

export function useQuestionDraft(): QuestionDraft {
  const own = useState('');
  return useContext(QuestionDraftContext) ?? own;
}
