import { AppearanceSettings } from '#renderer/settings/application/appearance-page.tsx';
import { NouveautesSettings } from '#renderer/settings/application/release-notes.tsx';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';

/** Two settings pages made of collapsible sections. An appearance chosen here is stored, as in the application. */
export function SectionsParametresShowcase() {
  return (
    <ShellProvider>
      <section id="parametres-sections" className="mx-auto flex max-w-(--reading-width) flex-col gap-5 py-6">
        <h2 className="font-semibold text-h3 leading-heading">
          Paramètres : sections repliables (Apparence, Nouveautés)
        </h2>
        <div data-showcase="parametres-apparence">
          <AppearanceSettings />
        </div>
        <div data-showcase="parametres-nouveautes">
          <NouveautesSettings />
        </div>
      </section>
    </ShellProvider>
  );
}
