import { CATEGORY_STEPS } from './categories.ts';
import { COMPANY_STEPS } from './companies.ts';
import { CONVERSATION_STEPS } from './conversations.ts';
import { COURT_STEPS } from './courts.ts';
import { DOCUMENT_STEPS, READING_STEP } from './documents/steps.ts';
import { INVITATION_STEPS } from './invitations.ts';
import { MATTER_STEPS } from './matters.ts';
import { OWN_TABLE_STEPS } from './own-tables.ts';
import { PEOPLE_STEPS } from './people.ts';
import { PLACE_STEPS } from './places.ts';
import { RELATION_STEPS } from './relations.ts';
import { SITE_STEPS } from './site/steps.ts';
import type { Step } from './step.ts';
import { TAG_PROPOSAL_STEPS, TAG_STEPS } from './tags.ts';
import { VIEW_STEPS } from './views.ts';

/**
 * Every step of the demonstration firm, in order: first what people see first. The documents are read once there are
 * records and tags to find in them.
 */
export const STEPS: Step[] = [
  ...MATTER_STEPS,
  ...COMPANY_STEPS,
  ...PEOPLE_STEPS,
  ...COURT_STEPS,
  ...PLACE_STEPS,
  ...CATEGORY_STEPS,
  ...DOCUMENT_STEPS,
  ...OWN_TABLE_STEPS,
  ...TAG_STEPS,
  READING_STEP,
  ...VIEW_STEPS,
  ...RELATION_STEPS,
  ...INVITATION_STEPS,
  ...CONVERSATION_STEPS,
  ...SITE_STEPS,
  ...TAG_PROPOSAL_STEPS,
];
