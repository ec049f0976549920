/*
 * Runs each entry of PASSWORD_RULES against the current text and shows the result as a checklist.
 * It keeps no state of its own, so the marks follow the value that the form passes in on each
 * render. The form also chooses the list's id, so that its input can name the list as its
 * description.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { PASSWORD_MIN_LENGTH, PASSWORD_RULES } from './password-checks.ts';

export type PasswordRulesListProps = { value: string; id: string };

/** What a password needs, ticked off while it is typed. */
export function PasswordRulesList({ value, id }: PasswordRulesListProps) {
  const t = useTranslate();
  return (
    <ul id={id} data-slot="password-requirements" className="grid grid-cols-2 gap-x-2 gap-y-0.5 text-meta">
      {PASSWORD_RULES.map((rule) => {
        const is_satisfied = rule.test(value);
        // Shape and colour mean nothing to a screen reader, so the hidden text at the end of the
        // item says the same in words.
        const Glyph = is_satisfied ? Icon.Check : Icon.Dot;
        return (
          <li
            key={rule.id}
            data-rule={rule.id}
            data-state={is_satisfied ? 'satisfied' : 'pending'}
            className={merge_classes(
              'flex items-center gap-1',
              is_satisfied ? 'text-(--badge-text-success)' : 'text-text-secondary',
            )}
          >
            <Glyph strokeWidth={2} className="size-3.5 shrink-0" />
            {t(rule.label, { count: String(PASSWORD_MIN_LENGTH) })}
            <span className="sr-only">
              {t(is_satisfied ? 'app.auth.password_rules.satisfied' : 'app.auth.password_rules.required')}
            </span>
          </li>
        );
      })}
    </ul>
  );
}
