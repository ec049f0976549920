import { createContext } from 'react';
import type { ProcessRunSelection } from '../slots/record-panel-entry.ts';

/** How a provenance line asks its host to open the run that produced a value. Without `select` it offers no link. */
export const ProcessRunSelectContext = createContext<{ select?: (selection: ProcessRunSelection) => void }>({});
