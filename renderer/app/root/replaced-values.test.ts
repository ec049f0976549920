/*
 * Checks that a write which names the value its author last saw replaces that value, and is
 * refused with `ValueConflict` once something else has been stored in between. `PLACES` pairs a
 * read with a write for each kind of value, and one parameterised test takes them all through the
 * same steps. The other tests replace `fetch` for a while, to see what becomes of edits whose
 * request is slow, whose answer is lost or which never leave the page. Records are made on first
 * use and shared through `once`, so the title that one test leaves is what a later one may find.
 */
import { expect, test, vi } from 'vitest';
import type { FirmProfile } from '#contract/firm/firm-profile.ts';
import { anne, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import { list_provider_credentials } from '#renderer/app/clients/ai-providers.ts';
import { category_create, category_update, list_categories } from '#renderer/app/clients/classification.ts';
import { read_vocabulary_cap, save_vocabulary_cap } from '#renderer/app/clients/classification-limits.ts';
import { entites_creer, entites_modifier_attribut } from '#renderer/app/clients/directory.ts';
import { read_document_meta } from '#renderer/app/clients/document-classifications.ts';
import { edit_firm_profile, read_firm_profile } from '#renderer/app/clients/firm-profile.ts';
import { read_storage_backend } from '#renderer/app/clients/storage-backends.ts';
import { edit_of, replace_values } from '#renderer/app/clients/value-edits.ts';
import { read_value_list } from '#renderer/app/clients/value-lists.ts';
import { vocabulary_add_value, vocabulary_update_value } from '#renderer/app/clients/vocabulary-values.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { dispatch_writer_source, value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { rename_saved_view, saved_views_read } from '#renderer/core/views/saved/saved-view-calls.ts';
import {
  edit_document_date,
  edit_document_description,
  edit_document_title,
} from '#renderer/modules/documentation/data/document-edits.ts';
import { fetch_lignes_generees, parse_window } from '#renderer/modules/tables/fields/generated-rows.ts';
import { write_attribute_edit } from '#renderer/modules/tables/generated/attribute-edits.ts';
import { lire_seuil_quasi_doublon, set_seuil_quasi_doublon } from '#renderer/settings/firm/duplicate-threshold.ts';
import { classify_document } from '../clients/classification.ts';

set_up_page_firm();

/** Where a screen writes one value: how it reads it, and how it writes another in its place. */
type Place = {
  values: [unknown, unknown, unknown];
  read: () => Promise<unknown>;
  write: (value: unknown, seen: unknown) => Promise<unknown>;
};

/**
 * Holds promises rather than ids, so that two callers at the same moment wait for one creation
 * instead of making two records. A creation that failed stays here too, and later callers get the
 * same failure.
 */
const made = new Map<string, Promise<string>>();
const once = (name: string, make: () => Promise<string>) => {
  if (!made.has(name)) made.set(name, make());
  return made.get(name) ?? make();
};
const document_id = () => once('document', () => in_firm((tx) => add_document(tx, { title: 'Bail' })));
const entity_id = () =>
  once('person', async () => {
    const person = { nature: 'personne_physique', chemin: 'creation', payload: { nom: 'Castelin' } } as const;
    return (await entites_creer(person)).noeud_id;
  });
/**
 * A document without metadata reads as an empty object, so its title comes out as undefined
 * instead of the read throwing.
 */
const meta = async () => (await read_document_meta(await document_id())) ?? {};
const profile = async () => {
  const read = await read_firm_profile();
  if (!read.ok) throw new Error(read.error.message);
  return read.value;
};
/**
 * The id kept by `once` is not used here. Reading and writing both take the first category of the
 * list, so they speak of the same one as long as the order of that list holds.
 */
const category = async () => {
  await once('category', async () => value_or_throw(await category_create('Baux', 'Les baux')).id);
  return value_or_throw(await list_categories())[0] ?? { id: '', label: '', description: null };
};
/**
 * Found again by its code, because the label is the very thing that the test changes.
 */
const added_value = async () => {
  const code = await once(
    'value',
    async () => (await vocabulary_add_value({ table_id: 'professions', label: 'Crieur' })).code,
  );
  return (
    (await read_value_list('professions')).find((value) => value.code === code) ?? {
      code: '',
      label: '',
      description: '',
    }
  );
};
/**
 * Reads through the generated table, as a list of persons does, and takes the first row. If no row
 * comes back the result is null, which the first write then passes on as the value seen.
 */
const attribute =
  (code: string): Place['read'] =>
  async () => {
    const request = {
      natures: ['personne_physique'],
      codes: [code],
      limit: 10,
      after_updated_at: null,
      after_noeud_id: null,
    };
    return parse_window(await fetch_lignes_generees(request))[0]?.attributs[code] ?? null;
  };
/**
 * The row handed over holds just the id and the value seen, under the attribute's own code. That
 * is how `write_attribute_edit` learns what the screen showed, and the marks it gives back go
 * along with the call.
 */
const write_attribute = (code: string) => async (value: unknown, seen: unknown) => {
  const noeud_id = await entity_id();
  return write_attribute_edit({ noeud_id, [code]: seen }, code, value, (valeur, marks) =>
    entites_modifier_attribut({ noeud_id, attribut_code: code, valeur }, marks),
  );
};
/**
 * Fields of the row win over fixed inputs of the same name. `Object(seen)` turns null or undefined
 * into an empty object, so that a first write without a former value still passes an object.
 */
const edge = (action: string, name: string, inputs: Row) => (row: Row, seen: unknown) =>
  dispatch_writer_source({ kind: 'edge', name, action }, { ...inputs, ...row }, {}, undefined, Object(seen));
const write_store = edge('set_storage_backend', 'configure-storage-backend', {
  access_key_id: null,
  secret_access_key: null,
});
const write_key = edge('set_tenant_provider_credential', 'configure-provider', {
  provider: 'mistral',
  api_key: 'cle-de-test',
});
/**
 * The three stores differ in their bucket alone, so one changed field among equal ones has to be
 * enough for a conflict.
 */
const store = (bucket: string) => ({ endpoint_url: 'https://s3.exemple.fr', bucket, region: 'fr-par' });

/**
 * The three values are, in order, the first one, the colleague's and the person's own. As read
 * back they must differ from one to the next, since the test expects a change after each write
 * that goes through. Some come with outer spaces or Windows line ends, which is why the test
 * compares one read with another and not with the text it sent.
 */
const PLACES: Record<string, Place> = {
  'a document’s title': {
    values: ['Bail rural', ' Bail commercial ', 'Bail mixte'],
    read: async () => Object(await meta()).title,
    write: async (value, seen) => edit_document_title(await document_id(), String(value), seen),
  },
  'a document’s description': {
    values: ['Note.\r\nSuite.', 'Note. Le client renonce.', 'Note. Pièces reçues.'],
    read: async () => Object(await meta()).description,
    write: async (value, seen) => {
      const id = await document_id();
      return edit_document_description(id, String(value), seen, async (marks) =>
        value_or_throw(await classify_document(id, { description: String(value) }, [], 5, [], marks)),
      );
    },
  },
  'a document’s date': {
    values: [{ date: '2026-05-01', precision: 'mois' }, { date: '2026-05-02', precision: 'jour' }, null],
    // Two fields make up one value here: a date without a precision counts as precise to the day,
    // and without a date the whole value is null, whatever the precision says.
    read: async () => {
      const { document_date: date, document_date_precision: precision } = Object(await meta());
      return date ? { date, precision: precision ?? 'jour' } : null;
    },
    write: async (value, seen) =>
      edit_document_date(await document_id(), value ? Object(value) : null, seen ? Object(seen) : null),
  },
  'a person’s remarks': {
    values: ['ne jamais appeler avant 10 h.', 'Ne jamais appeler\navant 10 h.', ''],
    read: attribute('observations'),
    write: write_attribute('observations'),
  },
  'a category’s description': {
    values: ['Les baux ruraux', 'Les baux d’habitation', ''],
    read: async () => (await category()).description,
    // `edit_of` gets the value before and the value after under the same key. The callback needs
    // only the marks, as it already has the new value from the outer call.
    write: async (value, description) => {
      const { id } = await category();
      return replace_values(
        `category ${id}`,
        edit_of({ description }, { description: value }),
        async (_values, marks) => value_or_throw(await category_update(id, { description: String(value) }, marks)),
      );
    },
  },
  'the label of a list’s value': {
    values: ['Héraut', 'Huissier', 'Greffier'],
    read: async () => (await added_value()).label,
    write: async (value, label) => {
      const { code } = await added_value();
      return replace_values(`value ${code}`, edit_of({ label }, { label: value }), (_values, marks) =>
        vocabulary_update_value({ table_id: 'professions', code, label: String(value) }, marks),
      );
    },
  },
  'a text of the firm’s profile': {
    values: ['T-0042', 'T-0043', null],
    read: async () => (await profile()).numero_inscription,
    write: async (value, seen) => {
      // Rebuilds the profile as the person had it on screen: the present one, with this single
      // field set back to what was seen. A conflict can then come from this field alone.
      const shown: FirmProfile = { ...(await profile()), numero_inscription: seen === null ? null : String(seen) };
      return edit_firm_profile({ numero_inscription: value === null ? null : String(value) }, shown);
    },
  },
  'a line of the firm’s address': {
    values: [{ ville: 'Lyon' }, { ville: 'Paris' }, { ville: 'Brest' }],
    read: async () => (await profile()).adresse_siege,
    write: async (value, seen) =>
      edit_firm_profile(
        { adresse_siege: Object(value) },
        { ...(await profile()), adresse_siege: seen ? Object(seen) : null },
      ),
  },
  'a cap': {
    values: [7, 8, 9],
    read: () => read_vocabulary_cap('documents', 'etiquettes'),
    write: (value, p_valeur) =>
      replace_values('cap', edit_of({ p_valeur }, { p_valeur: value }), (_values, marks) =>
        save_vocabulary_cap('documents', 'etiquettes', Number(value), marks),
      ),
  },
  'the threshold of duplicates': {
    values: [0.85, 0.8, 0.95],
    read: async () => value_or_throw(await lire_seuil_quasi_doublon()),
    write: (value, p_seuil) =>
      replace_values('threshold', edit_of({ p_seuil }, { p_seuil: value }), async (_values, marks) =>
        value_or_throw(await set_seuil_quasi_doublon(Number(value), marks)),
      ),
  },
  'the store for files': {
    values: [store('dossiers'), store('archives'), store('pieces')],
    read: async () => value_or_throw(await read_storage_backend()) ?? { endpoint_url: '', bucket: '', region: '' },
    write: (value, seen) => write_store(Object(value), seen),
  },
  'what is said of a provider’s key': {
    values: [{ libelle: 'Cabinet' }, { libelle: 'Essais' }, { libelle: 'Secours' }],
    read: async () => {
      // The credential's `model` is handed on as `modele`, so that is its name in the value seen,
      // whereas the write sends it as `model`. With no credential yet, all three fields are null.
      const [credential] = value_or_throw(await list_provider_credentials());
      const { model = null, endpoint_url = null, libelle = null } = credential ?? {};
      return { modele: model, endpoint_url, libelle };
    },
    write: (value, seen) => write_key({ model: null, endpoint_url: null, ...Object(value) }, seen),
  },
  'the name of a view': {
    values: ['Baux', 'Baux ruraux', 'Mes baux'],
    read: async () => (await saved_view()).name,
    write: async (value, seen) => rename_saved_view((await saved_view()).id, String(value), String(seen)),
  },
};

/**
 * The view is created by a direct call as Anne, and the string kept by `once` only records that
 * this was done. The view itself is looked up afresh each time, as its name changes during the
 * test.
 */
async function saved_view() {
  await once('view', async () => {
    const view = { kind: 'view', object_id: 'system:view:create', action_id: 'view-save', scope: 'perso' };
    const body = { ...view, resource_kind: 'documents', name: 'Vue', config: {} };
    await anne.functions.invoke('object-menu/view-menu-action', { body });
    return '';
  });
  const [view] = await saved_views_read({ projection: 'list', resource_kind: 'documents' });
  return view ?? { id: '', name: '' };
}

test.each(Object.entries(PLACES))(
  '%s: what was read can be replaced, what a colleague has written since cannot',
  async (_name, place) => {
    // For the cap: 7 is stored and seen, the colleague replaces it with 8, then 9 is sent by
    // someone who still sees 7. That must fail and leave 8 in place, while 9 sent over 8 goes
    // through.
    const [first, theirs, mine] = place.values;
    await place.write(first, await place.read());
    const seen = await place.read();
    await place.write(theirs, seen);
    const now = await place.read();
    expect(now).not.toEqual(seen);

    // The catch turns the refusal into a plain value. A write that wrongly went through would give
    // its own result instead, and fail the check on the next line.
    const conflict = await place.write(mine, seen).catch((error: unknown) => error);
    expect(conflict).toBeInstanceOf(ValueConflict);
    expect(await place.read()).toEqual(now);
    await place.write(mine, now);
    expect(await place.read()).not.toEqual(now);
  },
);

test('a correction arrives after what it corrects, and no entry conflicts with itself', async () => {
  const id = await document_id();
  const send = globalThis.fetch;
  // Each request that changes the metadata takes the next fate from this list, and other requests
  // pass untouched. Once the list is empty, requests go through normally.
  const answers = ['slow', 'lost', 'lost', 'ok', 'ok', 'lost'];
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    if (!String(url).includes('modifier-metadata')) return send(url, init);
    const fate = answers.shift();
    if (fate === 'slow') await new Promise((resolve) => setTimeout(resolve, 300));
    // The request is sent before the error is thrown, so a lost answer means that the title was
    // stored without the page knowing. Hence 'Juste' is found below although its edit was
    // rejected.
    const answer = await send(url, init);
    if (fate === 'lost') throw new TypeError('Failed to fetch');
    return answer;
  });
  const seen = Object(await meta()).title;
  // Both edits start at once, and the first request is held back for 300 ms. If the second did not
  // wait its turn, 'Faux' would land last and stand in place of its own correction.
  const edits = [edit_document_title(id, 'Faux', seen), edit_document_title(id, 'Juste', 'Faux')];
  expect((await Promise.allSettled(edits)).map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  expect(await meta()).toMatchObject({ title: 'Juste' });
  // The answer was lost: the person still sees the former title, and has typed both others.
  await edit_document_title(id, 'Plus juste', 'Faux');
  expect(await meta()).toMatchObject({ title: 'Plus juste' });
  // One lost answer is made up for by itself.
  await edit_document_title(id, 'Parfait', 'Plus juste');
  expect(await meta()).toMatchObject({ title: 'Parfait' });
  network.mockRestore();

  // Stored in capitals.
  const company = { nature: 'personne_morale', chemin: 'creation', payload: { denomination: 'SCI Alba' } } as const;
  const { noeud_id } = await entites_creer(company);
  const write = (value: string, seen: string | null) =>
    write_attribute_edit(
      { noeud_id, tva_intra: seen },
      'tva_intra',
      value,
      (valeur, marks) => entites_modifier_attribut({ noeud_id, attribut_code: 'tva_intra', valeur }, marks),
      { contraintes: { uppercase: true } },
    );
  await write('fr 12 345', null);
  // Names the former value as it was typed, not in the capitals in which it is stored. There is no
  // expectation to read here: a conflict would reject and so fail the test.
  await write('fr 12 346', 'fr 12 345');
});

test('corrections that never arrived are sent again without a question, unless a colleague has written meanwhile', async () => {
  const id = await document_id();
  // Writes straight to the database, as a change that this page knows nothing of.
  const store = (title: string) =>
    in_firm((tx) => tx.run('update documents set title = $2 where id = $1', [id, title]));
  // Takes the value seen first and the new one second, so that each pair below reads from old to
  // new.
  const edit = (seen: string, title: string) => edit_document_title(id, title, seen);
  // Starts all the edits together while every request fails, and makes sure that none of them
  // passes for saved.
  const edit_offline = async (...edits: [string, string][]) => {
    const network = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
    const sent = await Promise.allSettled(edits.map(([seen, title]) => edit(seen, title)));
    network.mockRestore();
    expect(sent.map(({ status }) => status)).toEqual(edits.map(() => 'rejected'));
  };
  await store('Bail');
  await edit_offline(['Bail', 'Bial'], ['Bial', 'Bail rural'], ['Bial', 'Bail rural']);
  // The database still holds 'Bail', and 'Bial' was never stored. The edit is accepted all the
  // same, because the failed step from 'Bail' to 'Bial' was the person's own. The pair given twice
  // above is a second attempt at the same correction.
  await edit('Bial', 'Bail rural');
  expect(await read_document_meta(id)).toMatchObject({ title: 'Bail rural' });

  await edit_offline(['Bail rural', 'Bial'], ['Bial', 'Bail mixte']);
  await store('Bail signé');
  // Here the stored title is 'Bail signé', which is neither 'Bial' nor the 'Bail rural' it was
  // meant to replace, so the colleague's title has to stand.
  await expect(edit('Bial', 'Bail mixte')).rejects.toBeInstanceOf(ValueConflict);

  // The colleague has put back what stood there before the value that the person corrects.
  await edit_offline(['Bail signé', 'Bial'], ['Bail résilié', 'Bail mixte']);
  // 'Bail signé' is still stored, and the failed step from it led to 'Bial', not to 'Bail
  // résilié'. Nothing links the value seen to the stored one, so this is a conflict.
  await expect(edit('Bail résilié', 'Bail mixte')).rejects.toBeInstanceOf(ValueConflict);
});

test('what replaces an unknown value is not sent again by itself over that of a colleague', async () => {
  const id = await document_id();
  // Only the first request is caught: it stores a colleague's title, then fails. Any later one
  // reaches the back end, so an automatic repeat would show up as 'Bail mixte' in the last read.
  const network = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async () => {
    await in_firm((tx) => tx.run('update documents set title = $2 where id = $1', [id, 'Bail signé']));
    throw new TypeError('Failed to fetch');
  });
  // With undefined as the value seen, there is nothing to compare the stored title with, so the
  // edit has to fail rather than be repeated.
  await expect(edit_document_title(id, 'Bail mixte', undefined)).rejects.toThrow();
  network.mockRestore();
  expect(await meta()).toMatchObject({ title: 'Bail signé' });
});
