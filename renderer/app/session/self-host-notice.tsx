/*
 * Tells people before sign-in which server they are using, in a footer that can open a dialog
 * about running one's own. The host is worked out from API_ORIGIN at render and put into a
 * translated sentence as an element, so it can carry its own style. The dialog only informs: its
 * address field is disabled and its one button closes it.
 */
import { API_ORIGIN } from '#renderer/app/backend/build-settings.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { AuthField } from './auth-card.tsx';

const SERVER_LINE = describe_message('app.auth.self_host.server');

/** The host part of the back end's address; the whole text when it can't be read as an address. */
export function api_host_label(api_origin = API_ORIGIN): string {
  // An empty origin has to be caught first: it can't be parsed either, so the next line would
  // return it as it is and the label would be blank.
  if (!api_origin) return translate('app.auth.self_host.not_configured');
  // The constructor throws on text it can't parse, hence the test before it. The host keeps an
  // unusual port but no scheme or path: an https address with port 8443 gives the name followed by
  // :8443, while port 443 is left out as the default.
  return URL.canParse(api_origin) ? new URL(api_origin).host : api_origin;
}

/** Which server the client talks to, and that a firm can have its own. */
export function SelfHostNotice() {
  const t = useTranslate();
  const host = (
    <span data-slot="self-host-current" className="font-medium text-text-primary">
      {api_host_label()}
    </span>
  );
  return (
    <footer data-slot="self-host-notice" className="flex flex-col items-center gap-1 text-small text-text-secondary">
      <p className="wrap-anywhere text-center">
        <Message value={SERVER_LINE} parametres={{ host }} />
      </p>
      <Dialog.Root>
        <Dialog.Trigger asChild>
          <Button variant="tertiary" size="sm">
            {t('app.auth.self_host.use_own_server')}
          </Button>
        </Dialog.Trigger>
        <Dialog.Content>
          <Dialog.Title>{t('app.auth.self_host.title')}</Dialog.Title>
          <Dialog.Description>{t('app.auth.self_host.description')}</Dialog.Description>
          <div className="my-4">
            <AuthField
              id="self-host-url"
              label={t('app.auth.self_host.server_address')}
              type="url"
              inputMode="url"
              placeholder="https://zelu.votre-cabinet.fr"
              disabled
              aria-describedby="self-host-etat"
              help={
                <p id="self-host-etat" data-slot="self-host-etat" className="text-small text-text-secondary">
                  {t('app.auth.self_host.not_published')}
                </p>
              }
            />
          </div>
          <div className="flex justify-end">
            <Dialog.Close asChild>
              <Button>{t('app.auth.self_host.close')}</Button>
            </Dialog.Close>
          </div>
        </Dialog.Content>
      </Dialog.Root>
    </footer>
  );
}
