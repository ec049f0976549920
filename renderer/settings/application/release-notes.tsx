import { format_date_pattern } from '#renderer/core/views/model/date-patterns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { useLeaveQuestion } from '#renderer/shell/state/unsaved-edits-dialog.tsx';
import { useMiseAJour } from '#renderer/shell/workspace/update-state.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { parse_release_journal, RELEASE_JOURNAL, type VersionEntry } from './release-journal.ts';

const VALID_JOURNAL = parse_release_journal(RELEASE_JOURNAL) ?? [];
const OPEN_VERSIONS = 3;
const SECTION_CLASSES = 'py-2 first:pt-0 last:border-b-0';

/** The notes of every version, under those of an update that is ready to install. */
export function NouveautesSettings({ journal = VALID_JOURNAL }: { journal?: readonly VersionEntry[] }) {
  const t = useTranslate();
  const date_pattern = { ...useAppearanceOrDefaults().dateFormat, relative: false };
  return (
    <section data-slot="nouveautes">
      <ReadyUpdate />
      {journal.length === 0 && (
        <EmptyState
          icon={Icon.Refresh}
          title={t('settings.whats_new_settings.empty_title')}
          description={t('settings.whats_new_settings.empty_description')}
        />
      )}
      {journal.map(({ version, date, notes }, index) => (
        <Disclosure
          key={version}
          data-slot="nouveautes-version"
          title={t('settings.whats_new_settings.version', { version })}
          meta={format_date_pattern(date, date_pattern)}
          defaultOpen={index < OPEN_VERSIONS}
          className={SECTION_CLASSES}
        >
          <ReleaseNotesList notes={notes} />
        </Disclosure>
      ))}
    </section>
  );
}

function ReadyUpdate() {
  const t = useTranslate();
  const { annonce, installation_en_cours, installer } = useMiseAJour();
  const { leave, question } = useLeaveQuestion();
  if (!annonce || !installer) return null;
  const { version, notes } = annonce;
  return (
    <Disclosure
      defaultOpen
      data-slot="nouveautes-prete"
      title={
        version ? t('settings.whats_new_settings.version', { version }) : t('settings.whats_new_settings.new_version')
      }
      meta={t('settings.whats_new_settings.ready_to_install')}
      className={SECTION_CLASSES}
    >
      {notes.length > 0 ? (
        <ReleaseNotesList notes={notes} />
      ) : (
        <p className="py-1 ps-2 text-text-secondary">{t('settings.whats_new_settings.no_notes')}</p>
      )}
      <div className="flex flex-wrap items-center gap-3 p-2">
        <Button data-slot="nouveautes-installer" disabled={installation_en_cours} onClick={() => leave(installer)}>
          <Icon.Refresh className="size-4" />
          {t(
            installation_en_cours
              ? 'settings.whats_new_settings.install_in_progress'
              : 'settings.whats_new_settings.install_update',
          )}
        </Button>
        {installation_en_cours && (
          <p data-slot="nouveautes-installation-indication" role="status" className="text-small text-text-secondary">
            {t('settings.whats_new_settings.install_in_progress_hint')}
          </p>
        )}
        {question}
      </div>
    </Disclosure>
  );
}

export function ReleaseNotesList({ notes }: { notes: readonly string[] }) {
  return (
    <ul data-slot="nouveautes-notes" className="flex max-w-(--reading-width) list-disc flex-col gap-1 py-1 ps-5">
      {notes.map((note, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two notes may be equal, and the list never changes order.
        <li key={index}>{note}</li>
      ))}
    </ul>
  );
}
