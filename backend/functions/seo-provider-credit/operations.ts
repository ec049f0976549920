import { SEO_PROVIDER_CREDIT_CALL } from '#contract/seo/sites.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** This back end never calls the provider of keyword data. A firm that has stored a key is told so. */
const provider_credit = define_operation({ ...SEO_PROVIDER_CREDIT_CALL, rights: 'member' }).in_steps(
  async ({ look }) => {
    const key = await look((tx) =>
      tx.row(`select from tenant_provider_credentials where category = 'seo_data' and has_secret`),
    );
    if (key) {
      throw refuse('refus_metier', 'Ce serveur ne récupère pas de données de mots-clés : la clé n’est pas utilisée.');
    }
    return { available: false, credits: {}, checked_at: new Date().toISOString(), reason: 'no_credential' };
  },
);

export const SEO_PROVIDER_CREDIT: Operation[] = [provider_credit];
