import { z } from 'zod';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { CLASSIFICATION_HARD_CAPS } from '#contract/kit/text-patterns.ts';
import { PIPELINE_STAGES } from '#renderer/manifest/registries/processes.ts';

export const DOCUMENT_TITLE_MAX = 500;
export const DOCUMENT_TEXT_MAX = 4_000_000;
export const TAG_LABEL_MAX = 50;
export const DEPOSIT_CATEGORY_MAX = 200;

export const DOCUMENT_TITLE = trimmed_text(1, DOCUMENT_TITLE_MAX);
export const DOCUMENT_TEXT = text({ min: 1, max: DOCUMENT_TEXT_MAX });
export const DOCUMENT_TAGS = z.array(trimmed_text(1, TAG_LABEL_MAX)).max(CLASSIFICATION_HARD_CAPS.etiquettes);

export const PIPELINE_STAGE = z.enum(PIPELINE_STAGES);
