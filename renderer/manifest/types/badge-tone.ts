/** One state has one colour everywhere: on badges, tags, chips and the values of fields. */
export const BADGE_TONES = ['success', 'warning', 'error', 'info', 'confidential', 'candidate', 'neutral'] as const;
export type BadgeTone = (typeof BADGE_TONES)[number];
