/*
 * Shows the feedback controls: loading, empty and error states, a toast that can be replayed, and
 * alerts and notifications in their different tones. The state samples are static, while the
 * toasts are controlled, with their open state held in the section that renders them. A button
 * sets that state, and the toast reports its closing through `onOpenChange`, which clears it. The
 * toast sections count on the `Toast.Provider` and `Toast.Viewport` that the controls page puts
 * around them.
 */
import { useState } from 'react';
import { Button } from '#renderer/ui/button.tsx';
import { Card } from '#renderer/ui/card.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert, type InlineAlertTone } from '#renderer/ui/inline-alert.tsx';
import { LiveRegion } from '#renderer/ui/live-region.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { Toast, type ToastTone } from '#renderer/ui/toast.tsx';
import { Caption, do_nothing, ROW_CLASSES, ShowcaseSection } from '../showcase-section.tsx';

/**
 * The caption in ToastSection says « 4 s » in plain text, so the two have to change together.
 */
const TOAST_DURATION_MS = 4000;
/** The toast is closed for this long, so that every click shows it anew. */
const TOAST_REPLAY_MS = 50;
/**
 * Used for two sets of samples, the full alerts and the `inline` ones. The tone is part of each
 * `slot`, which keeps the slots distinct, as in `showcase-alerte-error` and
 * `showcase-alerte-inline-error`.
 */
const ALERT_TONES: readonly InlineAlertTone[] = ['warning', 'error', 'info'];
/**
 * Gives both the toasts to render and the list of those to open. The button text says « cinq », so
 * a tone added here calls for a new text there.
 */
const TOAST_TONES: readonly ToastTone[] = ['success', 'warning', 'error', 'info', 'neutral'];

/**
 * The skeletons carry no text, so the first card names the wait through `role="status"` and its
 * `aria-label`. PendingState appears in two forms: around a skeleton, and `labelled` with an
 * indicator of its own.
 */
export function StatesSection() {
  return (
    <ShowcaseSection title="États : Skeleton / EmptyState / ErrorState">
      <div className="grid grid-cols-3 gap-3">
        <Card role="status" aria-label="Chargement de la carte" className="flex flex-col gap-2">
          <Skeleton className="h-4 w-3/4" />
          <Skeleton className="h-4 w-full" />
          <Skeleton className="h-4 w-5/6" />
        </Card>
        <EmptyState
          title="Aucun dossier"
          description="Créez votre premier dossier pour démarrer."
          cta={<Button variant="primary">Nouveau dossier</Button>}
        />
        <ErrorState
          message="Échec du chargement"
          detail="Le serveur n'a pas répondu sous 30 s."
          technicalDetail="TypeError: Cannot read properties of undefined (reading 'dossier')"
          retry={do_nothing}
        />
      </div>
      <PendingState label="Calcul du verdict en cours…">
        <Skeleton className="h-(--row-h) w-full" />
      </PendingState>
      <PendingState
        labelled
        label="Ingestion en cours…"
        indicator={<span className="block size-2 animate-pulse rounded-full bg-accent" />}
      />
      <LiveRegion as="span" atomic slot="showcase-file-compteurs" className="text-small text-text-secondary">
        File en cours · 2 à valider · 1 en échec
      </LiveRegion>
    </ShowcaseSection>
  );
}

export function ToastSection() {
  const [open, set_open] = useState(false);
  // React batches the updates of one click handler, so setting false and then true at once would
  // end as true, and a toast already open would see no change. The timer puts the second update in
  // a later render, after the closed state has been applied.
  function replay() {
    set_open(false);
    setTimeout(() => set_open(true), TOAST_REPLAY_MS);
  }
  return (
    <ShowcaseSection title="Toast">
      <div className={ROW_CLASSES}>
        <Button onClick={replay}>Afficher un toast</Button>
        <Caption>Apparaît en bas à droite, se ferme après 4 s ou via le bouton ×.</Caption>
      </div>
      <Toast.Root open={open} onOpenChange={set_open} duration={TOAST_DURATION_MS}>
        <ToastContent title="Action enregistrée" text="Le document note-de-synthese.md a été ajouté au fonds." />
      </Toast.Root>
    </ShowcaseSection>
  );
}

export function AlertTonesSection() {
  // Holds the tones whose toast is open; with `duration={Infinity}`, none closes by timeout.
  // `onOpenChange` ignores its argument and treats each call as a closing. It filters the latest
  // list rather than the rendered one, so closings in quick succession don't undo each other:
  // closing `error` leaves success, warning, info and neutral.
  const [open_tones, set_open_tones] = useState<readonly ToastTone[]>([]);
  return (
    <ShowcaseSection title="Tons d'alerte et de notification">
      <div data-slot="showcase-tons-alerte" className="flex flex-col gap-2">
        {ALERT_TONES.map((tone) => (
          <InlineAlert
            key={tone}
            tone={tone}
            slot={`showcase-alerte-${tone}`}
            title={`Ton « ${tone} »`}
            action={
              <Button variant="tertiary" size="sm">
                Réessayer
              </Button>
            }
          >
            Le service d'extraction est occupé ; le document sera traité dès qu'il se libère.
          </InlineAlert>
        ))}
        <div className={ROW_CLASSES}>
          {ALERT_TONES.map((tone) => (
            <InlineAlert key={tone} tone={tone} density="inline" slot={`showcase-alerte-inline-${tone}`}>
              Valeur à vérifier
            </InlineAlert>
          ))}
        </div>
        <Button className="self-start" onClick={() => set_open_tones(TOAST_TONES)}>
          Afficher les cinq tons de notification
        </Button>
      </div>
      {TOAST_TONES.map((tone) => (
        <Toast.Root
          key={tone}
          tone={tone}
          duration={Infinity}
          open={open_tones.includes(tone)}
          onOpenChange={() => set_open_tones((tones) => tones.filter((other) => other !== tone))}
        >
          <ToastContent title={`Notification « ${tone} »`} text="Trois documents ont été ajoutés au fonds." />
        </Toast.Root>
      ))}
    </ShowcaseSection>
  );
}

/**
 * Returns a fragment that must sit inside a `Toast.Root`, whose `onOpenChange` receives the
 * closing. `asChild` makes the Button itself the close control instead of nesting one button in
 * another, and the `aria-label` names it, as its only content is ×.
 */
function ToastContent({ title, text }: { title: string; text: string }) {
  return (
    <>
      <Toast.Title>{title}</Toast.Title>
      <Toast.Description>{text}</Toast.Description>
      <Toast.Close asChild>
        <Button variant="icon" aria-label="Fermer la notification">
          ×
        </Button>
      </Toast.Close>
    </>
  );
}
