/*
 * Shows the settings confirmations and declared-process dialogs of the gallery, with writers that
 * are stubs or are held back by a disabled or pending state. The merge and model confirmations are
 * mounted by a parent and stay open until it unmounts them. The other two are chosen by the page
 * address and keep their own open state, so they need nothing from a parent.
 */
import { useState } from 'react';
import { ProjectionProcessDialog } from '#renderer/core/records/sheet/projection-controls.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import { read_address_state } from '../address-states.ts';
import { do_nothing } from '../showcase-section.tsx';

/**
 * Used twice in the category creation dialog: as the parents to choose from and as the values that
 * already exist.
 */
const PARENT_LABELS = ['Droit civil', 'Droit des affaires', 'Droit social'];
/**
 * Numbered from 1, so Droit civil becomes showcase-parent-1 and Droit social showcase-parent-3.
 */
const PARENTS = PARENT_LABELS.map((label, index) => ({ value: `showcase-parent-${index + 1}`, label }));
const PLATFORM_KEY_SLOT = 'showcase-processus-cle-plateforme';

/**
 * open is fixed at true, so closing means that the parent stops rendering the dialog. onClose runs
 * on any open change and takes no account of the new value. Success and failure do nothing here,
 * so the parent hears of neither.
 */
const confirmation_props = (projection_id: string, onClose: () => void) => ({
  module_id: projection_owner(projection_id),
  projection_id,
  open: true,
  on_open_change: onClose,
  on_success: do_nothing,
  on_error: do_nothing,
});

/**
 * The writer is a stub that returns an empty object, so confirming merges nothing. The title also
 * serves as the motif and as the target named in the description, so the sample needs no tag
 * record.
 */
export function MergeConfirmation({ onClose }: { onClose: () => void }) {
  const t = useTranslate();
  const title = t('settings.tags_merge.confirm_title');
  return (
    <ProjectionProcessDialog
      {...confirmation_props('manual_tag_merge', onClose)}
      field_key="source_id"
      value="20200000-0000-4000-8000-000000000001"
      context={{
        cible_id: '20200000-0000-4000-8000-000000000002',
        motif: title,
        empreinte: 'showcase',
        retenir_equivalence: true,
      }}
      writer_adapters={{ 'etiquettes.fusionner': () => ({}) }}
      title={title}
      description={t('settings.tags_merge.confirm_details', { target: title })}
      confirm_label={t('settings.tags_merge.confirm_merge')}
      confirm_phrase={t('settings.tags_merge.confirm_phrase')}
    />
  );
}

/** Shown as if it were running, so that its writer never is. */
export function ModelConfirmation({ onClose }: { onClose: () => void }) {
  // Unlike the merge dialog, this one passes no stub writer, so pending has to stay set.
  const t = useTranslate();
  return (
    <ProjectionProcessDialog
      {...confirmation_props('models_used', onClose)}
      field_key="modele"
      value="mistral-large-latest"
      context={{
        process_id: 'embeddings',
        usage: 'embeddings',
        fournisseur: 'mistral',
        field_key: 'modele',
        revectoriser: true,
      }}
      title={t('settings.benchmarks_settings.revectorize_all_title')}
      description={t('settings.benchmarks_settings.revectorize_all_description')}
      confirm_label={t('settings.benchmarks_settings.revectorize')}
      confirm_phrase="RE-VECTORISER"
      confirm_icon={null}
      pending
    />
  );
}

/** The declared-process dialog that the page address names, disabled. */
export function SettingsDialogFromAddress() {
  const t = useTranslate();
  const [open, onOpenChange] = useState(true);
  // Common to both dialogs below. With disabled set here, neither branch can forget it.
  const shared = { open, onOpenChange, disabled: true, onSuccess: do_nothing, onError: do_nothing };
  // Comes after the hooks because React needs the same hooks on each render, and the next line may
  // return early.
  const dialog = read_address_state('settings_dialog');
  if (dialog === undefined) return null;

  if (dialog === 'creation_categorie') {
    return (
      <ProcessusConfirmeDeclare
        {...shared}
        process_id="category_create_with_parent"
        slot="showcase-processus-creation-categorie"
        context={{ role: null }}
        options={{ categories: PARENTS }}
        existing_values={PARENT_LABELS}
        process_adapters={{
          create_category: () => ({ id: 'showcase-category-created' }),
          attach_category_relation: do_nothing,
        }}
      />
    );
  }
  // Reached for any named dialog other than creation_categorie. The text is used twice, as the
  // last item of usages and alone as choice_usages, so both name the use in the same words.
  const embeddings = t('settings.providers_fields.usage_embeddings');
  return (
    <div data-slot={PLATFORM_KEY_SLOT}>
      <ProcessusConfirmeDeclare
        {...shared}
        process_id="platform_key_disable"
        slot={PLATFORM_KEY_SLOT}
        context={{
          actif: false,
          role: null,
          requirement: t('settings.providers_settings.each_use_needs_key'),
          usages: `${t('settings.providers_fields.usage_llm')}, ${embeddings}`,
          choice_usages: embeddings,
        }}
        process_adapters={{ set_cle_plateforme_ia: () => false }}
      />
    </div>
  );
}
