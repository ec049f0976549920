import { useId } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';

type CopyFieldProps = { slot: string; libelle: string; valeur: string; copie: boolean; onCopie: () => void };

/** A value to take elsewhere. One click selects all of it, for when the button can't reach the clipboard. */
export function CopyField({ slot, libelle, valeur, copie, onCopie }: CopyFieldProps) {
  const t = useTranslate();
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <label htmlFor={id} className="text-small font-medium text-text-primary">
        {libelle}
      </label>
      <div className="flex items-center gap-2">
        <Input
          id={id}
          data-slot={slot}
          readOnly
          // Keeps the browser from storing the value with the state of its forms.
          autoComplete="off"
          spellCheck={false}
          value={valeur}
          onFocus={(event) => event.target.select()}
          className="min-w-0 font-mono text-small"
        />
        <Button
          variant="icon"
          data-slot={`${slot}-copier`}
          aria-label={t('settings.mcp_settings.copy_value', { value: libelle.toLowerCase() })}
          title={t(copie ? 'settings.mcp_settings.copied' : 'settings.mcp_settings.copy')}
          onClick={onCopie}
        >
          {copie ? <Icon.Check /> : <Icon.Copy />}
        </Button>
      </div>
    </div>
  );
}
