/*
 * Declares the firm's profile form and the two team tables, members and invitations. The profile
 * is described once as a list of columns, and that same list then produces the patch sent on save,
 * so the form and the writer cannot drift apart. The team tables share one capacity, differ by
 * selector and are read only.
 */
import type { ProjectionColumn, ProjectionDeclaration, ProjectionSource } from '../../../types/projection.ts';
import { ALWAYS_SHOWN, type ColumnRow, columns, enum_column, READ_ONLY } from '../../declare-columns.ts';
import { admin_writer } from './admin-writer.ts';

/** One section of the profile. The help of a field has the name of its label. */
function profile_columns(section: string, rows: ColumnRow[]): ProjectionColumn[] {
  // The row's own options are spread after the computed help key, so they win. `denomination` has
  // none and gets `settings.firm_profile_help.firm_name`. `country` has a full path as its label,
  // which would give a key with that path inside it, so its row sets `help_key` itself. A row
  // without options spreads undefined, which adds nothing.
  return columns(
    'settings.firm_profile_fields',
    rows.map(([key, field_type, label, options]) => [
      key,
      field_type,
      label,
      { help_key: `settings.firm_profile_help.${label}`, ...options },
    ]),
    { editable: true, group_key: `settings.firm_profile_sections.${section}` },
  );
}

/**
 * The keys here are more than display names: they are also the paths written by the profile patch.
 * Adding a row makes the field part of what can be saved, and renaming a key changes what the
 * procedure receives.
 */
const PROFILE_COLUMNS = [
  ...profile_columns('identity', [
    ['denomination', 'text', 'firm_name'],
    [
      'country',
      'enum',
      'settings.firm_profile_settings.firm_country',
      { help_key: 'settings.firm_profile_settings.firm_country_help' },
    ],
    ['forme_exercice', 'enum', 'legal_form'],
    ['ordre_rattachement', 'text', 'bar_body'],
    ['numero_inscription', 'text', 'registration_number'],
    ['profil_emetteur', 'enum', 'firm_role'],
  ]),
  ...profile_columns('details', [
    ['adresse_siege', 'adresse', 'registered_address'],
    ['telephone', 'text', 'firm_number'],
    ['courriel', 'text', 'firm_email'],
    ['site_web', 'link', 'firm_site'],
  ]),
  ...profile_columns('usage', [
    ['langues_travail', 'text_array', 'firm_language'],
    ['domaines_specialite', 'text_array', 'firm_categories'],
  ]),
  ...profile_columns('writing', [
    ['ton_redactionnel', 'enum', 'writing_tone'],
    ['signature_courrier', 'text_multiline', 'letter_footer'],
  ]),
  ...profile_columns('identifiers', [['identifiants', 'identifiant', 'firm_identifiers']]),
];

/**
 * Selects one part of the answer of `team_read`, so that members and invitations stay two tables
 * over one capacity.
 */
const team = (selector: string): ProjectionSource => ({ kind: 'capacity', name: 'team_read', selector });

/**
 * The profile sends a single JSON input, `p_champs`, whose fields are mapped from the columns:
 * `telephone` becomes `{ key: 'telephone', path: 'telephone' }`. In the team tables, the role of a
 * member carries a reason for being locked, while the role of an invitation has none. The label of
 * a status may differ from its code: an invitation stored as `active` is shown as `pending`.
 */
export const FIRM_PROJECTIONS: readonly ProjectionDeclaration[] = [
  {
    id: 'firm_profile',
    source: { kind: 'rpc', name: 'set_profil_cabinet' },
    columns: PROFILE_COLUMNS,
    writer: admin_writer({
      operation: 'json_patch',
      source: { kind: 'rpc', name: 'set_profil_cabinet' },
      inputs: [
        {
          name: 'p_champs',
          type: 'json',
          from: 'field',
          key: 'champs',
          // An emptied field is sent as null, which clears it.
          patch_fields: PROFILE_COLUMNS.map(({ key }) => ({ key, path: key })),
        },
      ],
    }),
  },
  {
    id: 'team_members',
    source: team('members'),
    columns: columns(
      'settings.team_fields',
      [
        ['email', 'text', 'email', ALWAYS_SHOWN],
        enum_column(
          'role',
          'role',
          [
            ['admin', 'admin', 'neutral'],
            ['membre', 'member', 'neutral'],
          ],
          { locked_reason_key: 'settings.team_fields.role_locked' },
        ),
        ['created_at', 'timestamp', 'member_since'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'team_invitations',
    source: team('invitations'),
    columns: columns(
      'settings.team_fields',
      [
        ['email', 'text', 'invited_email', ALWAYS_SHOWN],
        enum_column('role', 'role', [
          ['admin', 'admin', 'neutral'],
          ['membre', 'member', 'neutral'],
        ]),
        enum_column('statut', 'status', [
          ['active', 'pending', 'neutral'],
          ['expired', 'expired', 'warning'],
        ]),
        ['expires_at', 'timestamp', 'expires_on'],
      ],
      READ_ONLY,
    ),
  },
];
