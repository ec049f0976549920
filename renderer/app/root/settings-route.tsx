import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { LandingRoute } from '#renderer/shell/workspace/landing.tsx';

/** Opens the settings overlay at every navigation to the settings' path, even from that same path. */
export function SettingsRoute() {
  const { openSettings } = useShellActions();
  const { key } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key changes with every navigation
  useEffect(() => openSettings(), [key, openSettings]);
  return <LandingRoute />;
}
