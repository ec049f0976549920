import { createContext } from 'react';
import type { PasswordToChoose } from '#renderer/app/backend/auth.ts';

/** Which password the signed-in person has yet to choose, if any. */
export const PasswordChoiceContext = createContext<PasswordToChoose>(null);
