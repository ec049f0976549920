import { Component, createContext, type ReactNode, Suspense, use } from 'react';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { ErrorState } from './error-state.tsx';

export type LazyBoundaryProps = {
  errorMessage?: string | MessageDescriptor;
  fallback: ReactNode;
  children?: ReactNode;
};

const LOAD_FAILED = describe_message('core.lazy.load_failed');
const MODULE_ERROR = describe_message('core.lazy.module_error');
const RELOAD = describe_message('core.lazy.reload');

/** What the enclosing boundary says when a lazy child can't be loaded. */
const LoadErrorMessage = createContext<string | MessageDescriptor>(LOAD_FAILED);

/** Shows `fallback` while a lazy child is fetched, and `LazyLoadFailure` once a child has failed. */
export class LazyBoundary extends Component<LazyBoundaryProps, { has_failed: boolean }> {
  override state = { has_failed: false };

  static getDerivedStateFromError() {
    return { has_failed: true };
  }

  override render(): ReactNode {
    const { fallback, errorMessage = LOAD_FAILED, children } = this.props;
    return (
      <LoadErrorMessage value={errorMessage}>
        {this.state.has_failed ? <LazyLoadFailure /> : <Suspense fallback={fallback}>{children}</Suspense>}
      </LoadErrorMessage>
    );
  }
}

/** Offers a reload of the page: after an update of the application, the old modules no longer exist. */
export function LazyLoadFailure({ reload = () => location.reload() }: { reload?: () => void }) {
  return (
    <ErrorState
      className="m-auto max-w-lg"
      message={use(LoadErrorMessage)}
      detail={MODULE_ERROR}
      retry={reload}
      retryLabel={RELOAD}
    />
  );
}
