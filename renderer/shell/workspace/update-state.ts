import { useEffect, useState } from 'react';
import '#bridge/protocol/objects.ts';
import type { UpdateAnnouncement } from '#bridge/protocol/payloads.ts';

export type UpdateState = {
  /** The downloaded update, once the main process has announced one. */
  annonce: UpdateAnnouncement | null;
  installation_en_cours: boolean;
  /** Quits and installs the update. Null in a plain browser. */
  installer: (() => void) | null;
};

export function useMiseAJour(): UpdateState {
  const [annonce, set_annonce] = useState<UpdateAnnouncement | null>(null);
  const [installation_en_cours, set_installing] = useState(false);

  useEffect(
    () =>
      window.misesAJour?.surPrete((version, notes) =>
        set_annonce({ version, notes: Array.isArray(notes) ? notes : [] }),
      ),
    [],
  );
  // Older versions of the bridge report no installation states.
  useEffect(() => window.misesAJour?.surEtat?.(({ etat }) => set_installing(etat === 'installation')), []);

  const bridge = window.misesAJour;
  return { annonce, installation_en_cours, installer: bridge ? () => bridge.redemarrerEtInstaller() : null };
}
