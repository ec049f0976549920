import { Component, type ReactNode, Suspense } from 'react';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { ErrorState } from './error-state.tsx';

type LazyLoadFailureProps = { errorMessage?: string | MessageDescriptor };
export type LazyBoundaryProps = LazyLoadFailureProps & { fallback: ReactNode; children?: ReactNode };

const LOAD_FAILED = describe_message('core.lazy.load_failed');
const MODULE_ERROR = describe_message('core.lazy.module_error');
const RELOAD = describe_message('core.lazy.reload');

/** Shows `fallback` while a lazy child is fetched, and `LazyLoadFailure` once a child has failed. */
export class LazyBoundary extends Component<LazyBoundaryProps, { has_failed: boolean }> {
  override state = { has_failed: false };

  static getDerivedStateFromError() {
    return { has_failed: true };
  }

  override render(): ReactNode {
    const { fallback, errorMessage, children } = this.props;
    if (this.state.has_failed) return <LazyLoadFailure errorMessage={errorMessage} />;
    return <Suspense fallback={fallback}>{children}</Suspense>;
  }
}

/** Offers a reload of the page: after an update of the application, the old modules no longer exist. */
export function LazyLoadFailure({ errorMessage = LOAD_FAILED }: LazyLoadFailureProps) {
  return (
    <ErrorState message={errorMessage} detail={MODULE_ERROR} retry={() => location.reload()} retryLabel={RELOAD} />
  );
}
