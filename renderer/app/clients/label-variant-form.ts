import type { ConceptLabelSetRequest, ConceptLabelVariantRecord } from '#contract/directory/natures-and-labels.ts';
import { LOCALES } from '#renderer/i18n/locale.ts';
import { VARIANT_CONCEPT_KINDS, type VariantConceptKind } from '#renderer/manifest/types/concept-kinds.ts';

/** What the editor of a label variant holds, all of it text. */
export type LabelVariantForm = { language: string; legal_system: string; label: string; gloss: string };

/** The legal system of a label that applies in all of them. */
const ANY_SYSTEM = 'universal';

export const EMPTY_LABEL_VARIANT_FORM: LabelVariantForm = {
  language: '',
  legal_system: ANY_SYSTEM,
  label: '',
  gloss: '',
};

/** The kind of a concept that firms may name themselves, else null. */
export function variant_concept_kind({ concept_kind }: { concept_kind?: string | null }): VariantConceptKind | null {
  return VARIANT_CONCEPT_KINDS.find((kind) => kind === concept_kind) ?? null;
}

type ShownVariant = Pick<ConceptLabelVariantRecord, 'language' | 'legal_system' | 'label' | 'gloss'>;

export const label_variant_form = ({ language, legal_system, label, gloss }: ShownVariant): LabelVariantForm => ({
  language,
  legal_system: legal_system ?? ANY_SYSTEM,
  label,
  gloss: gloss ?? '',
});

export const is_label_variant_form_complete = ({ language, label }: LabelVariantForm) =>
  language.trim() !== '' && label.trim() !== '';

/** Only a variant of the firm is replaced; editing one of the platform makes a new one beside it. */
export function label_variant_set_request(
  kind: VariantConceptKind,
  source_id: string,
  form: LabelVariantForm,
  edited?: Pick<ConceptLabelVariantRecord, 'company_id' | 'revision'> | null,
): ConceptLabelSetRequest {
  return {
    kind,
    source_id,
    language: form.language.trim(),
    label: form.label.trim(),
    legal_system: form.legal_system.trim() || null,
    gloss: form.gloss.trim() || null,
    machine_translated: false,
    expected_revision: edited && edited.company_id !== null ? edited.revision : null,
  };
}

type Option = { value: string; label: string };
type VariantField = {
  type: 'enum' | 'text' | 'text_multiline';
  editable: boolean;
  enumValues?: Option[];
  enumCustomEntry?: { label: string; placeholder: string };
};
type LegalSystem = { code: string; label: string };
type FieldTexts = { other_language: string; any_system: string };

/** The editor's fields, made of the columns that show variants. An existing variant keeps its language and system. */
export function concept_label_variant_fields<D extends { key: string }>(
  base: readonly D[],
  locked: boolean,
  legal_systems: readonly LegalSystem[],
  systems_available: boolean,
  { other_language, any_system }: FieldTexts,
): (D & VariantField)[] {
  const fields: Readonly<Record<string, VariantField>> = {
    language: {
      type: 'enum',
      editable: !locked,
      enumValues: LOCALES.map((locale) => ({ value: locale, label: locale.toUpperCase() })),
      enumCustomEntry: { label: other_language, placeholder: other_language },
    },
    legal_system: {
      type: 'enum',
      editable: !locked && systems_available,
      enumValues: [
        { value: ANY_SYSTEM, label: any_system },
        ...legal_systems.map(({ code, label }) => ({ value: code, label })),
      ],
    },
    label: { type: 'text', editable: true },
    gloss: { type: 'text_multiline', editable: true },
  };
  return base.flatMap((descriptor) => {
    const field = fields[descriptor.key];
    return field ? [{ ...descriptor, ...field }] : [];
  });
}
