import { type Civility, SALUTATION_CALL, type SalutationResponse } from '#contract/directory/entity-records.ts';
import { define_operation } from '../../http/operation.ts';
import type { Values } from './attribute-values.ts';
import { read_civilities } from './civilities.ts';

type Salutation = Pick<SalutationResponse, 'formule' | 'precision'>;
type Forms = { madame: string; other: string };

const NEUTRAL = 'Madame, Monsieur';
const COLLEAGUE: Forms = { madame: 'Chère Consœur', other: 'Cher Confrère' };
const OTHER_PROFESSION: Forms = { madame: 'Cher Maître', other: 'Cher Maître' };
const HEAD_OF_THE_BAR: Forms = { madame: 'Madame la Bâtonnière', other: 'Monsieur le Bâtonnier' };

/** Salutations, by the firm's profession and then the recipient's. */
const FORMS: Readonly<Record<string, Readonly<Record<string, Forms>>>> = {
  avocat: {
    avocat: COLLEAGUE,
    batonnier: HEAD_OF_THE_BAR,
    notaire: OTHER_PROFESSION,
    commissaire_de_justice: OTHER_PROFESSION,
  },
  notaire: { notaire: COLLEAGUE, avocat: OTHER_PROFESSION, commissaire_de_justice: OTHER_PROFESSION },
  commissaire_de_justice: { commissaire_de_justice: COLLEAGUE, avocat: OTHER_PROFESSION, notaire: OTHER_PROFESSION },
};

/** How a letter to this entity begins. */
export const salutation = define_operation({
  ...SALUTATION_CALL,
  rights: 'member',
  action: 'entites.resoudre_formule_appel',
}).run(async ({ request: { noeud_id }, tx }) => {
  const node = await tx.row<{ nature: string; payload: Values; sender: string | null }>(
    `select type.code as nature, payload, (select profil_emetteur from company_settings) as sender
     from noeuds join types_entites as type on type.id = type_id where noeuds.id = $1 and deleted_at is null`,
    [noeud_id],
  );
  const unknown = { profil_emetteur: null, profil_destinataire: null, civilite: null, origine: null };
  if (!node) return { noeud_id: null, nature: null, formule: '', ...unknown, precision: 'noeud_introuvable' };
  const { nature, payload, sender } = node;
  if (nature !== 'personne_physique') {
    const precision = nature === 'personne_morale' ? 'personne_morale_derivee' : 'nature_sans_formule';
    return { noeud_id, nature, formule: NEUTRAL, ...unknown, precision };
  }
  const [recipient, title] = [code_in(payload, 'profil_relationnel'), code_in(payload, 'civilite')];
  const civility = (await read_civilities(tx)).find(({ code }) => code === title);
  return {
    noeud_id,
    nature,
    ...salute(sender, recipient, title, civility),
    profil_emetteur: sender,
    profil_destinataire: recipient,
    civilite: title,
    origine: civility?.origine ?? 'systeme',
  };
});

const code_in = (payload: Values, attribute: string) => {
  const value = payload[attribute];
  return typeof value === 'string' ? value : null;
};

/** Uses the customary form between professions, otherwise the person's title. */
export function salute(
  sender: string | null,
  recipient: string | null,
  title: string | null,
  civility: Pick<Civility, 'element_appel'> | undefined,
): Salutation {
  const forms = FORMS[sender ?? '']?.[recipient ?? ''];
  if (forms) {
    return {
      formule: title === 'madame' ? forms.madame : forms.other,
      precision: title === null ? 'sans_civilite' : 'complet',
    };
  }
  if (title === null) return { formule: NEUTRAL, precision: 'sans_civilite' };
  if (!civility) return { formule: NEUTRAL, precision: 'civilite_hors_referentiel' };
  if (!civility.element_appel) return { formule: NEUTRAL, precision: 'civilite_sans_element_appel' };
  return { formule: civility.element_appel, precision: reason_for_title(sender, recipient) };
}

function reason_for_title(sender: string | null, recipient: string | null): Salutation['precision'] {
  if (recipient === 'particulier') return 'complet';
  if (sender === null) return 'profil_emetteur_absent';
  return recipient === null ? 'profil_destinataire_absent' : 'couple_non_declare';
}
