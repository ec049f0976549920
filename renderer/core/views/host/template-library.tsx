import { type KeyboardEvent, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ObjectActionMenuItem } from '#renderer/manifest/runtime/object-action-items.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import type { TemplateLibraryProps } from './library-props.ts';
import { LibraryRow, LibrarySeparator, SubmenuRow } from './library-rows.tsx';
import { NO_FORM, SavedViewsBlock } from './saved-views-block.tsx';
import { ToolButton } from './toolbar-controls.tsx';
import { GlyphAndLabel } from './toolbar-menus.tsx';
import { useDisplayActions } from './use-display-actions.ts';
import { EXPORT_FORMATS } from './view-export.ts';
import { ViewSettingsMenu } from './view-settings-menu.tsx';

/** The "Vues" button and its popover, driven entirely by its props. */
export function TemplateLibrary(props: TemplateLibraryProps) {
  const { onOpenLibrary } = props;
  const t = useTranslate();
  const panel = useRef<HTMLDivElement>(null);
  const [open, set_open] = useState(false);
  const [name_form, set_name_form] = useState(NO_FORM);
  const close = () => set_open(false);
  const { request_close, question } = useCloseQuestion({ ...name_form, onClose: close });
  const { bind, errorToast } = useDisplayActions(props, request_close);
  const name = t('core.template_library.views');
  const lists_views = props.onSaveCurrent !== undefined;

  // The focus stays on the button when the popover opens, and the popover is not next in the page's tab order.
  function enter_popover(event: KeyboardEvent) {
    if (!open || !(event.key === 'ArrowDown' || (event.key === 'Tab' && !event.shiftKey))) return;
    event.preventDefault();
    panel.current?.querySelector<HTMLElement>('button:enabled')?.focus();
  }

  return (
    <>
      <Popover.Root open={open} onOpenChange={(next) => (next ? set_open(true) : request_close())}>
        <Popover.Trigger asChild onKeyDown={enter_popover}>
          <ToolButton glyph={Icon.Template} aria-label={name} title={name} />
        </Popover.Trigger>
        <Popover.Content
          ref={panel}
          data-slot="template-library"
          align="end"
          aria-label={name}
          onOpenAutoFocus={(event) => event.preventDefault()}
          className="w-[24rem] max-w-(--radix-popover-content-available-width) p-1"
        >
          {lists_views && (
            <SavedViewsBlock
              {...props}
              onClose={request_close}
              onNamed={close}
              onFormChange={set_name_form}
              keepFocus={() => panel.current?.focus()}
            />
          )}
          {props.onExport && (
            <SubmenuRow
              glyph={Icon.ExternalLink}
              label={t('core.template_library.export')}
              title={t('core.export_formats.help')}
            >
              {EXPORT_FORMATS.map((entry) => (
                <ObjectActionMenuItem
                  key={entry.format}
                  {...bind('view-export')}
                  value={entry.format}
                  data_format={entry.format}
                >
                  <GlyphAndLabel of={entry} />
                </ObjectActionMenuItem>
              ))}
            </SubmenuRow>
          )}
          <ViewSettingsMenu {...props} bind={bind} separated={lists_views} onClose={request_close} />
          {onOpenLibrary && (
            <>
              <LibrarySeparator />
              <LibraryRow
                glyph={Icon.Layers}
                onClick={() => {
                  onOpenLibrary();
                  request_close();
                }}
              >
                {t('core.template_library.all_views')}
              </LibraryRow>
            </>
          )}
          {question}
        </Popover.Content>
      </Popover.Root>
      {errorToast}
    </>
  );
}
