import { type ReactNode, type Ref, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ToolButton } from './toolbar-controls.tsx';
import { CRITERION_KINDS, type CriterionKind } from './toolbar-criteria.ts';
import type { ViewToolbarProps } from './toolbar-props.ts';
import { type LabelledGlyph, TEMPLATE_META } from './view-meta.ts';

export const MENU_GLYPH_CLASSES = 'size-4 shrink-0 text-text-secondary';

type LayoutProps = Pick<ViewToolbarProps, 'template' | 'availableTemplates' | 'onTemplateChange'> & {
  /** Shown after the templates, under a separator. */
  graphItem?: ReactNode;
};

export function LayoutMenu(props: LayoutProps) {
  const t = useTranslate();
  const { icon, label } = TEMPLATE_META[props.template];
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <ToolButton
          glyph={icon}
          aria-label={t('core.view_toolbar.layout_named', { name: label })}
          title={t('core.view_toolbar.change_layout')}
        />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end">
        <LayoutItems {...props} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

function LayoutItems({ template, availableTemplates, onTemplateChange, graphItem }: LayoutProps) {
  const t = useTranslate();
  return (
    <>
      <DropdownMenu.Header>{t('core.view_toolbar.layout')}</DropdownMenu.Header>
      <DropdownMenu.RadioGroup value={template}>
        {availableTemplates.map((id) => (
          <DropdownMenu.RadioItem key={id} value={id} onSelect={() => onTemplateChange(id)}>
            <GlyphAndLabel of={TEMPLATE_META[id]} />
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.RadioItem>
        ))}
      </DropdownMenu.RadioGroup>
      {graphItem && <DropdownMenu.Separator />}
      {graphItem}
    </>
  );
}

type AddCriterionPillProps = {
  ref: Ref<HTMLButtonElement>;
  kinds: readonly CriterionKind[];
  kind: CriterionKind;
  open: boolean;
  onToggle: () => void;
  onOpenKind: (kind: CriterionKind) => void;
};

export function AddCriterionPill({ ref, kinds, kind, open, onToggle, onOpenKind }: AddCriterionPillProps) {
  const t = useTranslate();
  const { defer, on_closed } = useAfterMenuClosed();
  const { label } = CRITERION_KINDS[kind];
  return (
    <span
      data-slot="criterion-add"
      className="inline-flex h-[24px] shrink-0 items-center rounded-full border border-border-strong border-dashed text-meta text-text-secondary"
    >
      <button
        ref={ref}
        type="button"
        data-opens-criteria=""
        aria-haspopup="dialog"
        aria-expanded={open}
        title={t('core.view_toolbar.add_criterion_named', { name: label })}
        onClick={onToggle}
        className="h-[24px] cursor-pointer rounded-s-full ps-2 hover:text-accent"
      >
        + {label}
      </button>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger
          aria-label={t('core.view_toolbar.criterion_type_to_add')}
          title={t('core.view_toolbar.criterion_type')}
          className="flex size-[24px] cursor-pointer items-center justify-center rounded-full hover:text-accent"
        >
          <Icon.ChevronDown className="size-3" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="start" onCloseAutoFocus={on_closed}>
          <DropdownMenu.RadioGroup value={kind}>
            {kinds.map((id) => (
              <DropdownMenu.RadioItem key={id} value={id} onSelect={() => defer(() => onOpenKind(id))}>
                <GlyphAndLabel of={CRITERION_KINDS[id]} />
                <DropdownMenu.ItemIndicator />
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </span>
  );
}

type OverflowMenuProps = {
  ref: Ref<HTMLButtonElement>;
  active: boolean;
  layout?: LayoutProps;
  onOpenColumns?: () => void;
  kinds: readonly CriterionKind[];
  onOpenKind: (kind: CriterionKind) => void;
};

/** Stands in for the tools when the band is narrow. */
export function OverflowMenu({ ref, active, layout, onOpenColumns, kinds, onOpenKind }: OverflowMenuProps) {
  const t = useTranslate();
  const { defer, on_closed } = useAfterMenuClosed();
  const name = t('core.view_toolbar.view_tools_and_actions');
  const template = layout && TEMPLATE_META[layout.template];
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <ToolButton ref={ref} glyph={Icon.Cog} active={active} aria-label={name} title={name} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end" onCloseAutoFocus={on_closed}>
        {template && (
          <DropdownMenu.Sub>
            <DropdownMenu.SubTrigger>
              <template.icon className={MENU_GLYPH_CLASSES} />
              <span className="flex-1">{t('core.view_toolbar.layout')}</span>
              <span className="text-text-secondary">{template.label}</span>
            </DropdownMenu.SubTrigger>
            <DropdownMenu.SubContent>
              <LayoutItems {...layout} />
            </DropdownMenu.SubContent>
          </DropdownMenu.Sub>
        )}
        {onOpenColumns && (
          <DropdownMenu.Item onSelect={() => defer(onOpenColumns)}>
            <GlyphAndLabel of={{ icon: Icon.Columns, label: t('core.view_toolbar.columns') }} suffix="…" />
          </DropdownMenu.Item>
        )}
        {layout && <DropdownMenu.Separator />}
        {kinds.map((id) => (
          <DropdownMenu.Item key={id} onSelect={() => defer(() => onOpenKind(id))}>
            <GlyphAndLabel of={CRITERION_KINDS[id]} suffix="…" />
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

export function GlyphAndLabel({ of: { icon: Glyph, label }, suffix = '' }: { of: LabelledGlyph; suffix?: string }) {
  return (
    <>
      <Glyph className={MENU_GLYPH_CLASSES} />
      {label + suffix}
    </>
  );
}

/** A closing menu gives the focus back to its button, which would dismiss a popover opened before that. */
function useAfterMenuClosed() {
  const pending = useRef<() => void>(undefined);
  return {
    defer: (open: () => void) => {
      pending.current = open;
    },
    on_closed: (event: Event) => {
      const open = pending.current;
      if (!open) return;
      pending.current = undefined;
      event.preventDefault();
      open();
    },
  };
}
