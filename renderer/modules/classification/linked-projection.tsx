/*
 * Draws settings tables, either for the one projection linked to a given record or for those that
 * the settings sections with a given source declare. Both ways end in `ProjectionSettingsTable`,
 * which reads and filters the rows itself; only the module that owns each projection is worked out
 * here.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { ProjectionSettingsTable } from './projection-table.tsx';

type LinkedProjectionPanelProps =
  /** The rows of a projection whose `filter_key` holds `record_key`. */
  | { linked: { projection_id: string; filter_key: string; record_key: string } }
  /** Every projection of the settings section with this `source`. */
  | { source: string };

export function LinkedProjectionPanel(props: LinkedProjectionPanelProps) {
  const t = useTranslate();
  if ('linked' in props) {
    return <ProjectionSettingsTable module_id={projection_owner(props.linked.projection_id)} {...props.linked} />;
  }

  // Two sections of this source with two projections and one give three tables in manifest order.
  // A section that declares none adds nothing, and when no table results the alert is shown.
  const tables = MODULE_MANIFEST.flatMap(({ id: module_id, parametres }) =>
    parametres
      .filter(({ source }) => source === props.source)
      .flatMap(({ projections = [] }) => projections)
      .map((id) => <ProjectionSettingsTable key={id} module_id={module_id} projection_id={id} />),
  );
  if (tables.length > 0) return <div className="flex flex-col gap-4">{tables}</div>;
  return (
    <InlineAlert tone="error" slot="projection-settings-error">
      {t('settings.projection.unsupported')}
    </InlineAlert>
  );
}
