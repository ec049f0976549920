/*
 * Shows the interactive controls: overlays, form controls, tabs, the command palette and text
 * fields. Except for the palette, whose open state is kept here, the samples are uncontrolled:
 * they start from a default and manage themselves, so nothing the user enters is read back. Small
 * wrappers place a caption or a label beside each control. Those that tie a label to its control
 * create the id themselves and hand it to a render function, so the callers never choose ids.
 */
import { type ReactNode, useId, useState } from 'react';
import { Button } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { CommandPalette } from '#renderer/ui/command-palette.tsx';
import { ContextMenu } from '#renderer/ui/context-menu.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input, Textarea } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { Slider } from '#renderer/ui/slider.tsx';
import { Switch } from '#renderer/ui/switch.tsx';
import { Tabs } from '#renderer/ui/tabs.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { Caption, ShowcaseSection } from '../showcase-section.tsx';

/**
 * The roots get no `open` prop, so each overlay opens and closes by itself through its trigger.
 * `asChild` lends the trigger's behaviour to the Button it wraps, which avoids a button inside a
 * button. Both buttons of the dialog are plain `Dialog.Close`: « Annuler » and « OK » have the
 * same effect here. The tooltip relies on the `Tooltip.Provider` that the page sets above this
 * section.
 */
export function OverlaysSection() {
  return (
    <ShowcaseSection title="Primitives interactives">
      <div className="grid grid-cols-2 gap-4">
        <Demo label="Dialog">
          <Dialog.Root>
            <Dialog.Trigger asChild>
              <Button>Ouvrir dialog</Button>
            </Dialog.Trigger>
            <Dialog.Content>
              <Dialog.Title>Dialog démo</Dialog.Title>
              <Dialog.Description>
                Trap focus à l'ouverture, restore au close. Ferme via Escape ou clic sur le bouton ci-dessous.
              </Dialog.Description>
              <div className="mt-4 flex justify-end gap-2">
                <Dialog.Close asChild>
                  <Button variant="tertiary">Annuler</Button>
                </Dialog.Close>
                <Dialog.Close asChild>
                  <Button variant="primary">OK</Button>
                </Dialog.Close>
              </div>
            </Dialog.Content>
          </Dialog.Root>
        </Demo>
        <Demo label="Popover">
          <Popover.Root>
            <Popover.Trigger asChild>
              <Button>Ouvrir popover</Button>
            </Popover.Trigger>
            <Popover.Content aria-label="Popover démo">
              Popover démo : ancré sur le trigger, ferme à Escape ou clic outside.
            </Popover.Content>
          </Popover.Root>
        </Demo>
        <Demo label="DropdownMenu">
          <DropdownMenu.Root>
            <DropdownMenu.Trigger asChild>
              <Button>Menu</Button>
            </DropdownMenu.Trigger>
            <DropdownMenu.Content>
              <DropdownMenu.Label>Section</DropdownMenu.Label>
              <DropdownMenu.Item>Nouveau document</DropdownMenu.Item>
              <DropdownMenu.Item>Ouvrir…</DropdownMenu.Item>
              <DropdownMenu.Separator />
              <DropdownMenu.Item>Préférences</DropdownMenu.Item>
            </DropdownMenu.Content>
          </DropdownMenu.Root>
        </Demo>
        <Demo label="ContextMenu (clic droit)">
          <ContextMenu.Root>
            <ContextMenu.Trigger>
              <div className="rounded-md border border-border-strong border-dashed px-5 py-2 text-text-secondary">
                Clic droit ici
              </div>
            </ContextMenu.Trigger>
            <ContextMenu.Content>
              <ContextMenu.Item>Copier</ContextMenu.Item>
              <ContextMenu.Item>Coller</ContextMenu.Item>
              <ContextMenu.Separator />
              <ContextMenu.Item>Supprimer</ContextMenu.Item>
            </ContextMenu.Content>
          </ContextMenu.Root>
        </Demo>
        <Demo label="Select">
          <Select.Root defaultValue="document">
            <Select.Trigger aria-label="Select" className="w-(--menu-width)">
              <Select.Value placeholder="Choisir…" />
              <Icon.ChevronDown className="size-4 shrink-0 text-text-secondary" />
            </Select.Trigger>
            <Select.Content>
              <Select.Item value="document">Document</Select.Item>
              <Select.Item value="dossier">Dossier</Select.Item>
              <Select.Item value="client">Client</Select.Item>
            </Select.Content>
          </Select.Root>
        </Demo>
        <Demo label="Tooltip">
          <Tooltip.Root>
            <Tooltip.Trigger>
              <Button>Survoler</Button>
            </Tooltip.Trigger>
            <Tooltip.Content>Tooltip apparait après 300 ms (delayDuration).</Tooltip.Content>
          </Tooltip.Root>
        </Demo>
      </div>
    </ShowcaseSection>
  );
}

/**
 * The caption is only visible text, with no link to the control below it. A control that needs an
 * accessible name must therefore bring its own, as the Select, RadioGroup and Slider samples do
 * with `aria-label`. Where a real label is wanted, use Choice or Field.
 */
function Demo({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex flex-col items-start gap-1">
      <Caption>{label}</Caption>
      {children}
    </div>
  );
}

/**
 * The two radio options are Choice elements inside `RadioGroup.Root`: the group holds the selected
 * value, « a » at first, while each Choice only supplies an id and a label. The slider takes its
 * default as a list, with one number per thumb, so `[42]` gives a single thumb at 42 out of 100.
 */
export function FormSection() {
  return (
    <ShowcaseSection title="Form primitives">
      <div className="grid grid-cols-2 items-start gap-4">
        <Choice label="Case à cocher" control={(id) => <Checkbox.Root id={id} />} />
        <Demo label="RadioGroup">
          <RadioGroup.Root defaultValue="a" aria-label="RadioGroup" className="flex gap-4">
            <Choice label="Option A" control={(id) => <RadioGroup.Item id={id} value="a" />} />
            <Choice label="Option B" control={(id) => <RadioGroup.Item id={id} value="b" />} />
          </RadioGroup.Root>
        </Demo>
        <Choice label="Mode confidentiel" control={(id) => <Switch.Root id={id} />} />
        <Demo label="Slider (0 – 100)">
          <Slider.Root aria-label="Slider (0 – 100)" defaultValue={[42]} max={100} step={1} />
        </Demo>
      </div>
    </ShowcaseSection>
  );
}

/**
 * `control` is a function rather than an element because the id exists only once the wrapper
 * renders. It must put the id it receives on the control; otherwise the label's `htmlFor` points
 * at nothing, and a click on the label no longer reaches the control.
 */
type LabelledProps = { label: string; control: (id: string) => ReactNode };

/**
 * Puts the control before its label, on one line, as suits a checkbox, a radio or a switch. Field
 * does the same work with the label above.
 */
function Choice({ label, control }: LabelledProps) {
  // `useId` gives each instance its own id, stable from one render to the next. A fixed id would
  // be shared by the checkbox, both radios and the switch, and their labels would then lead to the
  // first of them.
  const id = useId();
  return (
    <div className="flex items-center gap-2">
      {control(id)}
      <Label.Root htmlFor={id}>{label}</Label.Root>
    </div>
  );
}

/**
 * A trigger and its panel are paired by `value` alone, so the two strings must be identical.
 * `defaultValue` has to name one of them too, or no panel would show at first.
 */
export function TabsSection() {
  return (
    <ShowcaseSection title="Tabs">
      <Tabs.Root defaultValue="preview">
        <Tabs.List>
          <Tabs.Trigger value="preview">Aperçu</Tabs.Trigger>
          <Tabs.Trigger value="content">Contenu</Tabs.Trigger>
          <Tabs.Trigger value="history">Historique</Tabs.Trigger>
        </Tabs.List>
        <Tabs.Content value="preview">Tab Aperçu — l'onglet actif est souligné par l'accent bleu.</Tabs.Content>
        <Tabs.Content value="content">Tab Contenu.</Tabs.Content>
        <Tabs.Content value="history">Tab Historique.</Tabs.Content>
      </Tabs.Root>
    </ShowcaseSection>
  );
}

export function PaletteSection() {
  // The palette is mounted only while this is true, instead of being hidden. Its filter text isn't
  // held here, so closing the palette drops what was typed and the next opening starts afresh. The
  // same flag picks the button's verb, « Ouvrir » or « Fermer »; choosing an item doesn't change
  // it, since the items have no handler.
  const [open, set_open] = useState(false);
  return (
    <ShowcaseSection title="CommandPalette">
      <Button className="self-start" onClick={() => set_open(!open)}>
        {open ? 'Fermer' : 'Ouvrir'} la palette
      </Button>
      {open && (
        <CommandPalette.Root label="Palette de commandes" className="max-w-lg">
          <CommandPalette.Input placeholder="Tapez pour filtrer…" />
          <CommandPalette.List>
            <CommandPalette.Empty>Aucun résultat.</CommandPalette.Empty>
            <CommandPalette.Group heading="Navigation">
              <CommandPalette.Item>Aller au dossier…</CommandPalette.Item>
              <CommandPalette.Item>Rechercher un document</CommandPalette.Item>
            </CommandPalette.Group>
            <CommandPalette.Group heading="Actions">
              <CommandPalette.Item>Nouveau document</CommandPalette.Item>
              <CommandPalette.Item>Préférences</CommandPalette.Item>
            </CommandPalette.Group>
          </CommandPalette.List>
        </CommandPalette.Root>
      )}
    </ShowcaseSection>
  );
}

/**
 * The two inputs share a row and the textarea takes the full width below. The disabled input goes
 * through Field like the others, so it keeps its label.
 */
export function TextFieldsSection() {
  return (
    <ShowcaseSection title="Champs texte (Input / Textarea)">
      <div className="grid grid-cols-2 gap-4">
        <Field label="Texte" control={(id) => <Input id={id} placeholder="Nom du client…" />} />
        <Field label="Désactivé" control={(id) => <Input id={id} disabled placeholder="Non modifiable" />} />
      </div>
      <Field label="Textarea" control={(id) => <Textarea id={id} rows={3} placeholder="Observations…" />} />
    </ShowcaseSection>
  );
}

/**
 * Same contract as Choice, with the label first and the control under it. The placeholder is no
 * substitute for this label, as it disappears once the user types.
 */
function Field({ label, control }: LabelledProps) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <Label.Root htmlFor={id}>{label}</Label.Root>
      {control(id)}
    </div>
  );
}
