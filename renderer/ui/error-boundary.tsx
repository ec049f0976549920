import { Component, type ReactNode } from 'react';
import { thrown_message } from '#renderer/app/errors/thrown-message.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { ErrorState } from './error-state.tsx';
import { redact_error_text } from './redact-error-text.ts';

/** "root" guards the whole window, "panel" the content of one tab. */
export type ErrorBoundaryScope = 'root' | 'panel';

type ErrorBoundaryProps = {
  portee: ErrorBoundaryScope;
  /** Not displayed: changing it re-renders the fallback in the new language. */
  langue: string;
  resetKey?: unknown;
  children?: ReactNode;
};
type ErrorBoundaryState = { hasError: boolean; error: unknown };

const FALLBACKS = {
  root: {
    slot: 'error-boundary-root',
    hint: 'app.error_boundary.hint_root',
    className: 'flex min-h-screen bg-surface-core p-4',
  },
  panel: {
    slot: 'error-boundary-panel',
    hint: 'app.error_boundary.hint_panel',
    className: 'flex h-full overflow-y-auto p-4',
  },
} as const;

/** Placed through `ScopedErrorBoundary` only. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, error: undefined };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown): void {
    console.error('[erreur de rendu]', error);
  }

  override componentDidUpdate(previous: ErrorBoundaryProps, previous_state: ErrorBoundaryState): void {
    if (previous_state.hasError && this.state.hasError && previous.resetKey !== this.props.resetKey)
      this.render_again();
  }

  render_again = (): void => this.setState({ hasError: false, error: undefined });

  override render(): ReactNode {
    const { hasError, error } = this.state;
    if (!hasError) return this.props.children;

    const fallback = FALLBACKS[this.props.portee === 'root' ? 'root' : 'panel'];
    return (
      <div data-slot={fallback.slot} className={fallback.className}>
        <ErrorState
          // Centred by margins, so that a tall block can still be scrolled to its top.
          className="m-auto w-full max-w-lg"
          message={translate('app.error_boundary.title')}
          detail={translate(fallback.hint)}
          retry={this.render_again}
          retryLabel={translate('app.error_boundary.retry')}
          technicalDetail={redact_error_text(thrown_message(error))}
        />
      </div>
    );
  }
}

export type ScopedErrorBoundaryProps = {
  portee?: ErrorBoundaryScope;
  /** When it changes, a shown failure gives way to the children again. Unlike `key`, it remounts nothing otherwise. */
  resetKey?: unknown;
  children?: ReactNode;
};

/** Shows a failure in place of what failed to render; the rest of the page stays usable. */
export function ScopedErrorBoundary({ portee = 'root', resetKey, children }: ScopedErrorBoundaryProps) {
  const langue = useLocale();
  return (
    <ErrorBoundary portee={portee} langue={langue} resetKey={resetKey}>
      {children}
    </ErrorBoundary>
  );
}
