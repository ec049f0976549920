/*
 * Checks the real module manifest against its registries and against itself. Declarations are
 * first flattened into lists of projections, processes, panels and tables; each rule then returns
 * the entries that break it, and a single assertion expects that list to be empty. Small set
 * helpers do most of the comparing, so a failure shows the offending ids rather than a bare false.
 * Three closing tests pin particular values that the application relies on. Nothing is modified,
 * so the rules can run in any order.
 */
import { expect, test } from 'vitest';
import { FIRM_PROFILE_FIELDS } from '#contract/firm/firm-profile.ts';
import { is_text_key } from '#renderer/i18n/translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { universal_classification_code } from './classification-lookups.ts';
import { primary_modules_without_tables, ui_action_capabilities } from './declared-modules.ts';
import {
  deduplicatable_nature_codes,
  MANIFEST_TABLES,
  type ManifestTable,
  seo_nature_codes,
  single_flagged_module,
  table_has_natures,
} from './module-lookups.ts';
import { MODULE_MANIFEST } from './modules/index.ts';
import { get_projection } from './projection-lookups.ts';
import { MCP_TOOL_REGISTRY } from './registries/mcp-tools.ts';
import { PROCESS_REGISTRY } from './registries/processes.ts';
import { VERB_REGISTRY } from './registries/verbs/verb-registry.ts';
import { SETTINGS_OWNER_PAGES } from './settings-lookups.ts';
import { is_renderable_widget_kind, resolveSlot, slot_placements } from './slots.ts';
import { sql_table_by_regime } from './table-lookups.ts';
import { CAPABILITY_SETTINGS_PAGES } from './types/module-constants.ts';
import type { ModuleManifestEntry } from './types/module-entry.ts';
import type { DeclaredLayoutItem } from './types/table.ts';

const PROJECTIONS = MODULE_MANIFEST.flatMap(({ projections = [] }) => projections);
/**
 * `flatMap` with an empty array drops projections that have no process, so the rules below need no
 * check for undefined.
 */
const PROCESSES = PROJECTIONS.flatMap(({ confirmed_process }) => confirmed_process ?? []);
/**
 * Tables and projections can both carry record panels; the panel and icon rules cover the two
 * together.
 */
const PANELS = [...MANIFEST_TABLES, ...PROJECTIONS].flatMap(({ record_panels = [] }) => record_panels);
const ENTITY_TABLES = MANIFEST_TABLES.filter(table_has_natures);

const ids = (entries: readonly { id: string }[]) => entries.map(({ id }) => id);
/**
 * Keeps every occurrence after the first: `['a', 'b', 'a', 'a']` gives `['a', 'a']`. Comparison is
 * by identity, so it suits strings but not freshly built objects.
 */
const repeated = (values: readonly unknown[]) => values.filter((value, index) => values.indexOf(value) !== index);
/**
 * The order of the arguments matters: the result holds the members of the second list that the
 * first lacks. Two lists have the same members when both directions come out empty; repeats are
 * not noticed, which is why some rules also call `repeated`.
 */
const unknown_in = (known: readonly string[], named: readonly string[]) =>
  named.filter((name) => !known.includes(name));

/**
 * Turns a throw into a list entry, so that one rule can try several lookups and report all their
 * failures at once instead of stopping at the first.
 */
function failure_of(look_up: () => unknown): string[] {
  try {
    look_up();
    return [];
  } catch (error) {
    return [String(error)];
  }
}

/** Every field that a table's declarations refer to. */
function fields_named_by(table: ManifestTable): string[] {
  const layout = table.disposition_colonnes;
  // A layout item is either a single column or a group with several; both become plain column
  // names.
  const in_layout = (items: readonly DeclaredLayoutItem[] = []) =>
    items.flatMap((item) => ('column' in item ? item.column : item.columns));
  // Names may occur more than once here, which does no harm because the caller only looks for
  // unknown ones. A new declaration that refers to a field has to be added to this list, or its
  // names go unchecked.
  return [
    ...(table.vue_par_defaut?.colonnes ?? []),
    ...in_layout(layout?.layout),
    ...(layout?.variants.flatMap((variant) => in_layout(variant.layout)) ?? []),
    ...Object.keys(table.sources_association ?? {}),
    ...(table.soft_delete ? [table.soft_delete.column] : []),
    ...(table.view_stats?.fields.map(({ field }) => field) ?? []),
    ...(table.system_views ?? []).flatMap(({ pivot_field, chart_category_field, filters = [], sorts = [] }) => [
      ...[...filters, ...sorts].map(({ field }) => field),
      ...[pivot_field, chart_category_field].filter((name) => name !== undefined),
    ]),
  ];
}

/**
 * Pinned views are written in this long form: the view `recent` of the table `actes` would be
 * `system:actes:recent`.
 */
function view_ids_of({ id, system_views = [] }: ManifestTable): string[] {
  return system_views.map(({ slug }) => `system:${id}:${slug}`);
}

/** Keys without a catalog text: their label comes from `labels` or `search_terms`, or is never shown. */
const KEYS_WITHOUT_TEXT = [
  'dashboard.slot.grid.description',
  'documentation.slot.navigation.description',
  'documentation.module.search_terms',
  'documentation.document_fields.group_classification_relations',
  'documentation.record_panel.structure',
  'documentation.record_panel.actions',
  'documentation.record_panel.preview',
];

/** The message keys used in a declaration, except where it has inline labels. `holder` is the declaration's name. */
function message_keys(declaration: unknown, holder = ''): string[] {
  // Ends the recursion on numbers, booleans, functions and undefined, none of which can hold a
  // key.
  if (typeof declaration !== 'object' || declaration === null) return [];
  return Object.entries(declaration).flatMap(([name, value]) => {
    // The property name is passed down because the items of an array are only named by their
    // index. For `hint_keys: ['a.b.c']`, the string is seen with the name `0` and the holder
    // `hint_keys`, and the holder is what identifies it as a key.
    if (typeof value !== 'string') return message_keys(value, name);
    const is_named_key = /(^|_)key$/.test(name) || /_(keys|params)$/.test(holder);
    // Three segments or more are required, since a property called `key` often names a column:
    // `title` is skipped, `documentation.record_panel.actions` is kept.
    const is_key = is_named_key && value.split('.').length > 2;
    // A `label_key` beside inline `labels` needs no catalog text, so it is left out; other keys of
    // the same declaration are still collected.
    return is_key && !(name === 'label_key' && 'labels' in declaration) ? value : [];
  });
}

function icon_names({ icone, parametres, tables = [] }: ModuleManifestEntry): string[] {
  return [icone, ...parametres.map(({ icon }) => icon), ...tables.map((table) => table.icone)];
}

/** Each rule lists what breaks it. Most faults would otherwise show only once a certain screen is opened. */
test.each<[rule: string, breaches: () => readonly unknown[]]>([
  ['an id names one module', () => repeated(ids(MODULE_MANIFEST))],
  ['an id names one table', () => repeated(ids(MANIFEST_TABLES))],
  ['an id names one projection', () => repeated(ids(PROJECTIONS))],
  ['an id names one confirmed process', () => repeated(ids(PROCESSES))],
  [
    'what a module needs is there, in the major version asked for',
    () =>
      MODULE_MANIFEST.flatMap(({ dependencies }) => dependencies).filter(
        (needed) =>
          !MODULE_MANIFEST.some(
            ({ id, version }) => id === needed.module && `^${version.split('.')[0]}` === needed.version,
          ),
      ),
  ],
  [
    'what the application looks up while it loads is declared',
    () =>
      [
        () => single_flagged_module('is_fallback'),
        () => single_flagged_module('has_graph_view'),
        () => deduplicatable_nature_codes(),
        () => seo_nature_codes(),
        () => sql_table_by_regime('documents'),
        () => sql_table_by_regime('dossiers'),
      ].flatMap(failure_of),
  ],
  [
    'every verb belongs to a module, and every read and menu item is a verb',
    () => {
      const verbs = VERB_REGISTRY.map(({ capacite }) => capacite);
      // Actions without a capability are dropped. The others only help to show that a verb has a
      // module.
      const written = MODULE_MANIFEST.flatMap(({ actions }) => actions.flatMap(({ capacite }) => capacite ?? []));
      const others = [
        ...MODULE_MANIFEST.flatMap(({ read_actions }) => read_actions),
        ...MODULE_MANIFEST.flatMap(({ object_menus }) => object_menus.flatMap(({ menu_actions }) => menu_actions)),
        ...MANIFEST_TABLES.flatMap(({ menu_actions = [] }) => menu_actions),
      ].map(({ capability }) => capability);
      // The first part finds verbs that no action, read or menu mentions; the second finds reads
      // and menu items that are not verbs.
      return [...unknown_in([...written, ...others], verbs), ...unknown_in(verbs, others)];
    },
  ],
  [
    'a widget has an id of its own, now and in older layouts',
    () =>
      repeated(
        MODULE_MANIFEST.flatMap((module) =>
          module.widgets.flatMap(({ id, former_ids = [] }) => [`${module.id}:${id}`, ...former_ids]),
        ),
      ),
  ],
  [
    'a slot is named after the module that opens it',
    () =>
      MODULE_MANIFEST.flatMap(({ id, slots_opened }) => slots_opened.filter((slot) => !slot.id.startsWith(`${id}.`))),
  ],
  [
    'a widget stands in a slot that takes and draws its kind',
    () =>
      MODULE_MANIFEST.flatMap(({ slots_used }) => slots_used).filter(({ slot, widget }) => {
        // The kind is undefined when the slot has no placement for this widget, which already
        // counts as a breach.
        const kind = slot_placements(slot).find(({ id }) => id === widget)?.kind;
        // Drawing and accepting are separate conditions: a kind may have a renderer and still be
        // refused by the slot. A slot that cannot be resolved accepts nothing and is reported too.
        return !kind || !is_renderable_widget_kind(kind) || !resolveSlot(slot)?.declaration.accepts.includes(kind);
      }),
  ],
  [
    'a widget of a view names a system view',
    () =>
      MODULE_MANIFEST.flatMap(({ widgets }) => widgets).filter(({ source, view }) => {
        // `source` joins module and table with a dot, so a table that exists under another module
        // is not a match.
        const table = MANIFEST_TABLES.find(({ module_id, id }) => `${module_id}.${id}` === source);
        // A view is optional, but the table is not: a widget without `view` still needs a source
        // that exists.
        return !table || (view !== undefined && !table.system_views?.some(({ slug }) => slug === view));
      }),
  ],
  [
    'one menu serves a kind of object, and one module a surface',
    () => [
      ...repeated(MODULE_MANIFEST.flatMap(({ object_menus }) => object_menus.map(({ kind }) => kind))),
      ...repeated(
        MODULE_MANIFEST.flatMap(({ contextual_actions = [] }) => contextual_actions.map(({ surface }) => surface)),
      ),
    ],
  ],
  [
    'a table creates records through a capability of its module',
    () =>
      MODULE_MANIFEST.flatMap(({ actions, tables = [] }) =>
        tables.filter(({ creation_action }) => {
          const action = actions.find(({ code }) => code === creation_action);
          // The optional chaining covers two breaches at once: no action with that code, and an
          // action that has no capability. Tables without `creation_action` pass.
          return creation_action !== undefined && action?.capacite === undefined;
        }),
      ),
  ],
  [
    'a nature belongs to one table, and that table to one nature',
    () => [
      ...repeated(MANIFEST_TABLES.flatMap(({ natures }) => natures)),
      ...ENTITY_TABLES.filter(({ natures }) => natures.length > 1),
    ],
  ],
  [
    'a table has an id and a nature that requests can carry, and its module declares the nature',
    () =>
      MODULE_MANIFEST.flatMap(({ tables = [], declared_natures }) => {
        // Natures are gathered per module, so a nature declared only by another module is still
        // reported.
        const natures = tables.flatMap((table) => table.natures);
        // The two patterns differ. A table id has at most 32 characters, starts with a letter and
        // may contain digits; a nature has up to 64 but no digits. So `lot2` is valid as a table
        // id and not as a nature.
        return [
          ...ids(tables).filter((id) => !/^[a-z][a-z0-9_]{0,31}$/.test(id)),
          ...natures.filter((nature) => !/^[a-z_]{1,64}$/.test(nature)),
          ...unknown_in(
            declared_natures.map(({ code }) => code),
            natures,
          ),
        ];
      }),
  ],
  ['relations are read for sixteen tables at most', () => ENTITY_TABLES.slice(16)],
  [
    'a table groups its relations once, and labels no two fields alike',
    () =>
      MANIFEST_TABLES.flatMap(({ id, disposition_colonnes, champs_sql = [] }) => {
        const layout = disposition_colonnes?.layout ?? [];
        const groups = layout.filter((item) => 'group' in item && item.source === 'applicable_relations');
        // Only a table that has a layout needs the group of relations, and then exactly one: none
        // and two are both reported. Labels are compared within one table, so two tables may share
        // a label key.
        return [
          ...(layout.length > 0 && groups.length !== 1 ? [id] : []),
          ...repeated(champs_sql.map(({ label_key }) => label_key)),
        ];
      }),
  ],
  [
    'a table names its own fields, views and layouts',
    () =>
      MANIFEST_TABLES.filter(({ colonnes }) => colonnes === 'sql').flatMap((table) => {
        const variants = table.disposition_colonnes?.variants ?? [];
        // Only the object form of `columns` names a variant; any other form, or none, adds nothing
        // to check.
        const chosen = (table.system_views ?? []).flatMap(({ columns }) =>
          typeof columns === 'object' ? columns.variant : [],
        );
        // These checks are limited to `sql` tables, whose fields are listed in `champs_sql`.
        // Fields, pinned views and variants are each compared with the declarations of the same
        // table.
        return [
          ...unknown_in(table.champs_sql?.map(({ key }) => key) ?? [], fields_named_by(table)),
          ...unknown_in(view_ids_of(table), table.default_pinned_views ?? []),
          ...unknown_in(ids(variants), chosen),
        ];
      }),
  ],
  [
    'a record panel has one content, that exists',
    () =>
      PANELS.filter(({ slot, component, view, projection }) => {
        const table = MANIFEST_TABLES.find(({ id }) => id === view?.table);
        // The panel's view must filter on a field of the table it shows; an unknown table makes
        // this false as well.
        const is_view = table?.champs_sql?.some(({ key }) => key === view?.filtre_sur) ?? false;
        const is_linked = component === 'linked_projection';
        // A panel has either a view or a component, never both. Without a view, the two sides of
        // the comparison must agree: `linked_projection` must name an existing projection, and any
        // other component must not name one.
        const has_content = view
          ? is_view && !component
          : component && is_linked === ids(PROJECTIONS).includes(projection ?? '');
        return slot !== 'shell.record_panel@1' || !has_content;
      }),
  ],
  [
    'panels stand on rows that are records, label variants on concepts, and one linked list on each',
    () =>
      PROJECTIONS.filter(({ record_panels = [], record_context }) => {
        const having = (component: string) => record_panels.filter((panel) => panel.component === component).length;
        // Panels need a `record_context` on their projection; a projection without panels passes
        // whether it has one or not.
        const is_shown = record_panels.length === 0 || record_context !== undefined;
        const is_concept = having('concept_label_variants') === 0 || record_context?.concept_kind !== undefined;
        return !is_shown || !is_concept || having('linked_projection') > 1;
      }).map(({ id }) => id),
  ],
  [
    'a projection has columns, unless it only carries a process on the rows of a table',
    () =>
      PROJECTIONS.filter(({ source, columns = [], confirmed_process }) =>
        source.kind === 'table' ? columns.length > 0 || !confirmed_process : columns.length === 0,
      ).map(({ id }) => id),
  ],
  [
    'a field is written by a projection that has its column',
    () =>
      MODULE_MANIFEST.flatMap(({ projections = [] }) =>
        projections.flatMap(({ columns = [], field_writers = {}, record_context }) =>
          Object.entries(field_writers).filter(([key, writer_id]) => {
            // The writer is searched among the projections of the same module only, so naming one
            // from another module counts as incomplete.
            const writing = projections.find(({ id }) => id === writer_id);
            // Four conditions hold together: this projection shows the column, the writing one has
            // it too, its writer takes it as a `field` input, and both stand on records of the
            // same table. Drop the last, and an edit could be sent for a record of another kind.
            const is_complete =
              columns.some((column) => column.key === key) &&
              writing?.columns?.some((column) => column.key === key) &&
              writing.writer?.inputs.some((input) => input.from === 'field' && input.key === key) &&
              writing.record_context?.table === record_context?.table;
            return !is_complete;
          }),
        ),
      ),
  ],
  [
    'a writer takes the columns of its projection, and every editable one',
    () =>
      PROJECTIONS.flatMap(({ id, columns = [], writer }) => {
        if (!writer) return [];
        const inputs = writer.inputs.filter(({ from }) => from === 'field');
        // An input with `patch_fields` stands for the fields inside it and not for its own key:
        // with the fields `city` and `zip`, it contributes those two names.
        const written = inputs.flatMap(({ key, patch_fields }) => patch_fields?.map((field) => field.key) ?? key);
        const editable = columns.filter((column) => column.editable).map(({ key }) => key);
        const keys = columns.map(({ key }) => key);
        // Every written field must be a column, and every editable column must be written. The
        // reverse is not asked: a writer may take a column that is not editable, such as one that
        // identifies the row. The projection id is prefixed because column keys recur between
        // projections.
        return [...unknown_in(keys, written), ...unknown_in(written, editable)].map((key) => `${id}.${key}`);
      }),
  ],
  [
    'an edge function is called by writers for its own capability only',
    () =>
      PROJECTIONS.flatMap(({ writer }) => (writer?.source.kind === 'edge' ? writer.source : [])).filter(
        ({ name, action }) => CAPABILITY_SETTINGS_PAGES[action] !== name,
      ),
  ],
  [
    "the firm's profile has a column for each field, and one heading for each section",
    () => {
      const { columns = [] } = get_projection('settings', 'firm_profile');
      const shown = columns.map(({ key }) => key);
      const fields = FIRM_PROFILE_FIELDS.map(({ key }) => key);
      const group_of = (key: string) => columns.find((column) => column.key === key)?.group_key;
      // Later entries overwrite earlier ones, so each section keeps the heading of its last field.
      // If the fields of a section have the headings `g1` and `g2`, the map holds `g2` and the
      // first field is reported below.
      const headings = new Map(FIRM_PROFILE_FIELDS.map(({ key, section }) => [section, group_of(key)]));
      // Comparing in both directions catches a field without a column as well as a column without
      // a field. A missing heading is tested separately, because a section whose fields all lack
      // one would otherwise agree with itself.
      return [
        ...unknown_in(shown, fields),
        ...unknown_in(fields, shown),
        ...FIRM_PROFILE_FIELDS.filter(({ key, section }) => !group_of(key) || group_of(key) !== headings.get(section)),
      ];
    },
  ],
  [
    'a secret reaches capabilities only, and never stands in a row',
    () =>
      PROCESSES.filter(({ fields, rows_input, steps }) => {
        const has_secret = fields.some((field) => field.write_only_secret);
        // The fields of a process are available to its steps, so a single step of another kind
        // than `capacity` is enough to breach the rule once a field is secret.
        const leaks = has_secret && steps.some(({ source }) => source.kind !== 'capacity');
        // Row fields may not be secret at all, whatever the steps are. A process without
        // `rows_input` gives undefined here, which the filter treats as no breach.
        return leaks || rows_input?.fields.some((field) => field.write_only_secret);
      }),
  ],
  [
    'a process names its own steps and fields',
    () =>
      PROCESSES.flatMap(({ steps, fields, unique_field, row_writers, rows_input }) => [
        ...unknown_in(
          steps.flatMap(({ id }) => id ?? []),
          row_writers ? [row_writers.create, row_writers.republish] : [],
        ),
        ...unknown_in(
          fields.map(({ key }) => key),
          [unique_field, ...steps.map(({ when_field }) => when_field)].filter((key) => key !== undefined),
        ),
        ...unknown_in(
          ids(MANIFEST_TABLES),
          rows_input?.fields.flatMap(({ relation }) => relation?.picker.tables ?? []) ?? [],
        ),
      ]),
  ],
  [
    'a settings section has its own name and a page that may own it',
    () => {
      // The module is kept beside each section because the ownership rule below needs its id and
      // group.
      const sections = MODULE_MANIFEST.flatMap((module) =>
        module.parametres.map((section) => ({ module, ...section })),
      );
      const names = sections.map(({ section }) => section);
      // Three names are put in front as already taken, so a module that uses one of them for a
      // section shows up as a repeat.
      return [
        ...repeated(['classification', 'taxonomie', 'etiquettes', ...names]),
        ...sections
          .filter(({ module, tier, owner_page }) => {
            const is_own = owner_page === module.id && module.group === 'primary';
            // A section of the `modules` tier belongs to the page of its own primary module or to
            // `catalog`. Sections of other tiers must be on one of the listed settings pages.
            return tier === 'modules'
              ? !is_own && owner_page !== 'catalog'
              : !SETTINGS_OWNER_PAGES.some((page) => page === owner_page);
          })
          .map(({ section }) => section),
      ];
    },
  ],
  [
    'a settings section shows projections of its module',
    () =>
      MODULE_MANIFEST.flatMap(({ parametres, projections = [] }) =>
        unknown_in(
          ids(projections),
          parametres.flatMap((section) => section.projections ?? []),
        ),
      ),
  ],
  [
    'a table has the same caps where it is classified and where its module says so',
    () =>
      MODULE_MANIFEST.flatMap(({ classification_types, tables = [] }) => {
        // Each cap becomes one string, such as `actes,categories,2,10,false`, because arrays would
        // be compared by identity and never match.
        const by_type = classification_types.flatMap((type) =>
          type.tables.map((cap) => [cap.id, type.persisted_code, cap.cap_default, cap.cap_max, cap.is_required].join()),
        );
        // The property names differ from those above, but the five values must stay in the same
        // order, or equal caps would look different.
        const by_table = tables.flatMap(({ id, classification }) =>
          classification.map((cap) => [id, cap.code, cap.plafond_defaut, cap.plafond_max, cap.obligatoire].join()),
        );
        // Both directions matter: a cap may be missing on either side. A classification type that
        // lists a table of another module is also reported, since only the module's own tables are
        // compared.
        return [...unknown_in(by_type, by_table), ...unknown_in(by_table, by_type)];
      }),
  ],
  [
    'every tool for agents and every process belongs to one module',
    () => {
      const tools = MODULE_MANIFEST.flatMap(({ mcp_tools }) => mcp_tools);
      const declared = MODULE_MANIFEST.flatMap(({ processus }) => processus.declares);
      const used = MODULE_MANIFEST.flatMap(({ processus }) => [...processus.consomme, ...processus.lance]);
      // Tools and declared processes are checked for repeats together, so a tool and a process
      // cannot share an id either. A process may be used by many modules, so `used` is only
      // checked against the registry.
      return [
        ...repeated([...tools, ...declared]),
        ...unknown_in(ids(MCP_TOOL_REGISTRY), tools),
        ...unknown_in(tools, ids(MCP_TOOL_REGISTRY)),
        ...unknown_in(ids(PROCESS_REGISTRY), [...declared, ...used]),
        ...unknown_in(declared, ids(PROCESS_REGISTRY)),
      ];
    },
  ],
  [
    'a provenance id names one table or field',
    () =>
      repeated(
        MODULE_MANIFEST.flatMap(({ cell_provenance = [] }) => cell_provenance).flatMap(({ id, fields }) => [
          id,
          ...ids(fields),
        ]),
      ),
  ],
  [
    'an icon is in the set',
    () => unknown_in(Object.keys(Icon), [...MODULE_MANIFEST.flatMap(icon_names), ...PANELS.map(({ icon }) => icon)]),
  ],
  [
    'a label has a text',
    () => message_keys(MODULE_MANIFEST).filter((key) => !KEYS_WITHOUT_TEXT.includes(key) && !is_text_key(key)),
  ],
])('%s', (_, breaches) => {
  // The rule runs inside its own test, so a lookup that throws fails that rule alone and leaves
  // the others to report.
  expect(breaches()).toEqual([]);
});

// The literal codes are pinned on purpose: renaming one throughout the manifest would keep it
// consistent and pass the rules above, but fail here.
test('categories and tags have one stored code each', () => {
  expect(universal_classification_code('hierarchique', MODULE_MANIFEST)).toBe('categories');
  expect(universal_classification_code('entree_libre', MODULE_MANIFEST)).toBe('etiquettes');
});

test('the notebook hosts the tables of the firm; approvals have a page and a count', () => {
  // Uses the real verb registry, so an action counts as available here on the same grounds as its
  // registered verb.
  const pages = primary_modules_without_tables(MODULE_MANIFEST, ui_action_capabilities(VERB_REGISTRY));
  expect(ids(pages.filter(({ create_table }) => create_table?.available))).toEqual(['notebook']);
  // `APPROVALS_MODULE_ID` falls back to `approvals` when no module has this action, which would
  // hide its loss; this expectation would not.
  expect(ids(pages.filter(({ actions }) => actions.some(({ code }) => code === 'approvals.list')))).toEqual([
    'approvals',
  ]);
});

test('the maps of the SEO module have a kind for their domain and one for their clusters', () => {
  const kinds = MODULE_MANIFEST.find(({ id }) => id === 'seo')?.declared_value_lists ?? [];
  // Without this minimum, an empty list would pass the next check, since every array contains all
  // items of an empty one.
  expect(kinds.length).toBeGreaterThanOrEqual(2);
  // Order is ignored and further natures are allowed; what matters is that each declared kind is
  // also a nature of the module.
  expect(seo_nature_codes()).toEqual(expect.arrayContaining([...kinds]));
});
