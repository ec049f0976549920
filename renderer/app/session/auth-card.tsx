/*
 * Provides the frame shared by the sign-in cards: a centred card over the backdrop, holding one
 * form, with an optional footer outside that form. AuthCard owns the submit event and the initial
 * focus, while callers pass AuthHeader and AuthField elements as children. The form takes its
 * accessible name from the heading that AuthHeader renders, so a card without that header has no
 * name.
 */
import { type ComponentProps, type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { Card } from '#renderer/ui/card.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Logo } from '#renderer/ui/logo.tsx';
import { AuthBackdrop } from './auth-backdrop.tsx';

/**
 * Used as an element id, so only one AuthHeader should be on the page at a time.
 */
const TITLE_ID = 'auth-title';

export type AuthCardProps = { slot: string; onSubmit: () => void; children: ReactNode; footer?: ReactNode };

/** The card of sign-in, sign-up and code, in front of the blurred application. */
export function AuthCard({ slot, onSubmit, children, footer }: AuthCardProps) {
  const form = useRef<HTMLFormElement>(null);
  useFirstFieldFocused(form);
  return (
    <main
      data-slot={slot}
      className="relative flex min-h-full items-center justify-center overflow-hidden bg-surface-sunken p-4"
    >
      <AuthBackdrop />
      <Card className="relative w-full max-w-[360px] gap-4 bg-surface-elevated p-6">
        <form
          ref={form}
          data-slot={`${slot}-form`}
          aria-labelledby={TITLE_ID}
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page again.
            event.preventDefault();
            onSubmit();
          }}
        >
          {children}
        </form>
        {footer && <div className="border-t border-border-subtle pt-4">{footer}</div>}
      </Card>
    </main>
  );
}

/** The first field to fill has the focus, also when the button that led here went with the card before. */
function useFirstFieldFocused(form: RefObject<HTMLFormElement | null>): void {
  useEffect(() => {
    // Focus falls back to the body when the focused element is removed. Anything else means that a
    // field or control already has the focus, and it is left there.
    if (document.activeElement !== document.body) return;
    const fields = [...(form.current?.elements ?? [])].filter((field) => field instanceof HTMLInputElement);
    // With a remembered e-mail address already filled in, the focus goes to the empty password
    // field. If every field is filled the first one gets it, and a form without inputs is left
    // alone.
    (fields.find((field) => field.value === '') ?? fields[0])?.focus();
  }, [form]);
}

export function AuthBrand() {
  return (
    <div
      data-slot="auth-brand"
      aria-hidden="true"
      className="flex size-[44px] items-center justify-center rounded-lg bg-accent text-text-inverse"
    >
      <Logo className="size-[20px]" />
    </div>
  );
}

export function AuthHeader({ title, children }: { title: ReactNode; children?: ReactNode }) {
  return (
    <header data-slot="auth-header" className="mb-1 flex flex-col items-center gap-2 text-center">
      <AuthBrand />
      <h1 id={TITLE_ID} className="text-balance font-semibold font-serif text-h3 leading-heading">
        {title}
      </h1>
      {children && <p className="text-small text-text-secondary">{children}</p>}
    </header>
  );
}

export type AuthFieldProps = ComponentProps<typeof Input> & {
  /**
   * Required here because it ties the label to the input.
   */
  id: string;
  label: ReactNode;
  /** Help text shown under the field. */
  help?: ReactNode;
  /**
   * Affects only the label. The browser's own check depends on the separate `required` attribute,
   * which passes through to the input.
   */
  required_mark?: boolean;
};

export function AuthField({ label, help, required_mark = false, ...input }: AuthFieldProps) {
  return (
    <div className="flex flex-col gap-1">
      <Label.Root htmlFor={input.id} required={required_mark}>
        {label}
      </Label.Root>
      <Input {...input} />
      {help}
    </div>
  );
}
