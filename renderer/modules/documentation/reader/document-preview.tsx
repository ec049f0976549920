import { type ReactNode, useId, useRef, useState } from 'react';
import type { ReadingPositionStore } from '#renderer/core/records/slots/record-panel-entry.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { render_in_frame_band, useFrameBandTarget } from '#renderer/shell/state/frame-band-target.tsx';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { DocumentContent } from './document-content.tsx';
import { DocumentModeMenu } from './mode-menu.tsx';
import { DocumentStructurePanel, type NavigateToSection, STRUCTURE_FOCUS_SELECTORS } from './outline-panel.tsx';
import { split_breadcrumb, useReadingPosition } from './reading-position.ts';
import { AdaptiveSidePanel, useAdaptiveSidePanel } from './side-panel.tsx';
import type { DocumentReader } from './use-document-reader.ts';
import { structure_has_content, useDocumentStructure } from './use-document-structure.ts';

/** The compact reader of an inspector: it carries its own outline, and puts its controls into the pane's band. */
export function DocumentPreview({ reader }: { reader: DocumentReader }) {
  const t = useTranslate();
  const band = useFrameBandTarget();
  const panel_id = useId();
  const trigger_ref = useRef<HTMLButtonElement>(null);
  const [pinned, set_pinned] = useState(false);
  const structure = useDocumentStructure(reader.document_id);
  const side = useAdaptiveSidePanel({
    default_open_when_wide: true,
    reset_key: reader.document_id,
    panel_id,
    trigger_ref,
  });
  const has_outline = structure_has_content(structure);
  const plan = t('documentation.document_view.plan');

  const navigate: NavigateToSection = (path, page) => {
    reader.navigate_to_section(path, page);
    if (!side.narrow) return;
    side.close_navigation();
    trigger_ref.current?.focus();
  };
  function toggle_pin() {
    set_pinned(!pinned);
    if (pinned) return;
    side.close_user();
    trigger_ref.current?.focus();
  }

  const controls = (has_outline || reader.modes.length > 1) && (
    <div className="@container flex min-w-0 flex-1 items-center justify-end gap-1">
      {has_outline && pinned && <ReadingBreadcrumb store={reader.position_store} />}
      {has_outline && (
        <button
          ref={trigger_ref}
          type="button"
          data-slot="preview-plan-toggle"
          aria-expanded={side.open}
          aria-controls={panel_id}
          title={plan}
          className={icon_button_classes({ sm: true, label: true, quiet: true, active: side.open })}
          onClick={side.toggle}
        >
          <Icon.ListTree />
          <span className="@max-[14rem]:sr-only">{plan}</span>
        </button>
      )}
      <DocumentModeMenu
        modes={reader.modes}
        value={reader.mode}
        onValueChange={reader.choose_mode}
        enBande={band !== undefined}
      />
    </div>
  );

  return (
    <>
      {render_in_frame_band(band, controls, preview_actions_fallback)}
      <AdaptiveSidePanel
        container_ref={side.container_ref}
        narrow={side.narrow}
        open={has_outline && side.open}
        on_close={side.close_user}
        trigger_ref={trigger_ref}
        panel_id={panel_id}
        panel_label={plan}
        panel_slot="preview-plan"
        initial_focus_selectors={STRUCTURE_FOCUS_SELECTORS}
        panel={
          <>
            <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
              <DocumentStructurePanel
                documentId={reader.document_id}
                embedded
                hideCounts
                lecture={structure}
                positionStore={reader.position_store}
                onNavigate={navigate}
              />
            </div>
            <div className="flex justify-end border-border-subtle border-t p-1">
              <button
                type="button"
                data-slot="reading-breadcrumb-pin"
                aria-pressed={pinned}
                aria-label={t('documentation.document_view.pin_breadcrumb')}
                title={t('documentation.document_view.breadcrumb_title')}
                className={icon_button_classes({ sm: true, active: pinned })}
                onClick={toggle_pin}
              >
                <Icon.Pin />
              </button>
            </div>
          </>
        }
      >
        <DocumentContent reader={reader} preview />
      </AdaptiveSidePanel>
    </>
  );
}

function preview_actions_fallback(actions: ReactNode): ReactNode {
  if (!actions) return null;
  return (
    <div data-slot="preview-actions" className="flex justify-end border-border-subtle border-b p-1">
      {actions}
    </div>
  );
}

function ReadingBreadcrumb({ store }: { store: ReadingPositionStore }) {
  const path = useReadingPosition(store);
  useAnnounceOnChange(path.join(' › '), 'polite', true);
  const { ancestors, current } = split_breadcrumb(path);
  if (current === null) return null;
  return (
    <div
      data-slot="reading-breadcrumb"
      aria-hidden="true"
      title={path.join(' › ')}
      className="flex min-w-0 flex-1 items-center gap-1 text-meta text-text-secondary"
    >
      {ancestors.length > 0 && (
        <>
          <span className="min-w-0 shrink-9999 truncate">{ancestors.join(' › ')}</span>
          <span>›</span>
        </>
      )}
      <span className="min-w-0 truncate text-text-primary">{current}</span>
    </div>
  );
}
