import type { GatePage, SeoGateStage, SeoGateVerdict, SeoVerdict } from '#contract/seo/gate-and-intentions.ts';

export type GateQuestion = {
  site_id: string;
  cible: string;
  /** The intention that is judged: its own article doesn't compete with it. */
  intention_id?: string;
  options?: { top_k?: number; threshold?: number };
};

/** What one stage has found. It concludes when it names a page. */
export type StageResult = Pick<SeoGateVerdict, 'pages' | 'signaux'> &
  Partial<Pick<SeoGateVerdict, 'preuves' | 'cross_site'>>;

/** A verdict before it is stored. */
export type Judgement = Omit<SeoGateVerdict, 'verdict_id'>;

export type DecidingStage = { etage: SeoGateStage; result: StageResult };

export function verdict_of(pages: GatePage[]): SeoVerdict {
  if (pages.length === 0) return 'creer';
  return pages.length === 1 ? 'enrichir' : 'conflit';
}

export const rounded = (score: number) => Math.round(score * 1000) / 1000;
