import { SEO_PROVIDER_CREDIT_CALL } from '#contract/seo/sites.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** This back end never calls the provider of keyword data, so it doesn't ask for a key either. */
const provider_credit = define_operation({ ...SEO_PROVIDER_CREDIT_CALL, rights: 'member' }).run(async () => {
  throw refuse('refus_metier', 'zelu ne récupère pas de données de mots-clés : une clé n’y changerait rien.');
});

export const SEO_PROVIDER_CREDIT: Operation[] = [provider_credit];
