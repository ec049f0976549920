import { FIRM_PROFILE_FIELDS, FIRM_PROFILE_SECTIONS } from '#contract/firm/firm-profile.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { group_label } from '#renderer/core/views/model/group-paths.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { FIRM_PROFILE_PROJECTION, ProfilCabinetChamp } from './profile-fields.tsx';
import { useFirmProfile } from './use-firm-profile.ts';

/** Pairs the declared columns with the fields of the profile, by section. Throws when the two disagree. */
function profile_sections() {
  const { module_id, projection_id } = FIRM_PROFILE_PROJECTION;
  const descriptors = projection_column_descriptors(module_id, projection_id);
  const fields = descriptors.flatMap((descriptor) =>
    FIRM_PROFILE_FIELDS.filter(({ key }) => key === descriptor.key).map((field) => ({ field, descriptor })),
  );
  if (fields.length !== descriptors.length || fields.length !== FIRM_PROFILE_FIELDS.length) {
    throw new Error(`Projection de profil incomplète : ${projection_id}`);
  }
  return FIRM_PROFILE_SECTIONS.map((section) => {
    const members = fields.filter(({ field }) => field.section === section);
    const group = members.find(({ descriptor }) => descriptor.group)?.descriptor.group;
    if (!group) throw new Error(`Section de profil non déclarée : ${section}`);
    return { section, group, members };
  });
}
const SECTIONS = profile_sections();

/** The firm's identity. Each field is saved as it changes; members only read. */
export function ProfilCabinetSettings() {
  const t = useTranslate();
  const form = useFirmProfile();
  const { role, profile, lists, systems, categories, address } = form.reads;
  return (
    <section data-slot="profil-cabinet-settings" className="flex flex-col gap-4">
      <p data-slot="profil-cabinet-chapo" className="text-text-secondary">
        {t('settings.firm_profile_settings.intro')}
      </p>
      {form.loading && (
        <PendingState label={t('settings.firm_profile_settings.loading_profile')}>
          <Skeleton className="h-[12rem]" />
        </PendingState>
      )}
      <ReadFailure read={profile} message="settings.firm_profile_settings.load_profile_error" />
      {!form.loading &&
        profile.data &&
        SECTIONS.map(({ section, group, members }) => (
          <Disclosure
            key={section}
            data-slot={`profil-cabinet-section-${section}`}
            title={group_label(group)}
            defaultOpen
            keepMounted
          >
            <div className="grid gap-4 sm:grid-cols-2">
              {members.map((member) => (
                <ProfilCabinetChamp key={member.field.key} {...member} form={form} />
              ))}
            </div>
          </Disclosure>
        ))}
      <ReadFailure read={role} message="settings.firm_profile_settings.rights_error" />
      {role.isSuccess && form.lock && (
        <p data-slot="profil-cabinet-lecture-seule" className="text-small text-text-secondary">
          {t('settings.firm_profile_settings.read_only')}
        </p>
      )}
      <ReadFailure read={lists} message="settings.firm_profile_settings.reference_lists_error" />
      <ReadFailure read={systems} message="settings.firm_profile_settings.available_countries_error" />
      <ReadFailure read={categories} message="settings.firm_profile_settings.categories_error" />
      <ReadFailure read={address} message="settings.firm_profile_settings.address_format_error" />
      {/* Stays in view when the field that failed is far above the end of the form. */}
      {form.save_error !== null && (
        <InlineAlert tone="error" slot="profil-cabinet-erreur" className="sticky bottom-0">
          {form.save_error}
        </InlineAlert>
      )}
      <PendingState
        slot="profil-cabinet-enregistrement"
        active={form.saving}
        label={t('settings.firm_profile_settings.saving_profile')}
      />
    </section>
  );
}
