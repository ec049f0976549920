/*
 * Shows whether a site has a Search Console credential and starts the connection as a mutation.
 * The signed-in role comes from a query and the desktop flag from the message bridge; together
 * they enable the button and choose the description. The mutation ends in one of two callbacks,
 * which hand an outcome to the toast at the foot of the section. The status itself is read from
 * the `site` prop, so it changes when the parent passes a refreshed row, not through the
 * callbacks.
 */
import { useQuery } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { GSC_CONNECT_ERROR_KEYS, has_message_bridge } from '../data/search-console.ts';
import { SEO_DESCRIPTION_CLASSES, SEO_TITLE_CLASSES, SEO_TOOLBAR_CLASSES } from '../data/seo-panel.tsx';
import type { SeoSite } from '../data/site-rows.ts';
import { useConnectSearchConsole } from '../data/sites-data.ts';

/** The site's Search Console status, and the button that connects it: for administrators, on the desktop only. */
export function SearchConsoleConnect({ site }: { site: SeoSite }) {
  const t = useTranslate();
  // Passed uncalled, the function runs as a lazy initialiser, once per mount. A bridge that
  // appears later goes unnoticed until the component is mounted again.
  const [is_desktop] = useState(has_message_bridge);
  // Until the role has been read, `data` is undefined and counts as not being an administrator, so
  // the button starts out disabled.
  const is_admin = useQuery(role_query(useQueryKeys())).data === 'admin';
  const connection = useConnectSearchConsole();
  const { report, toast } = useOutcomeToast();
  // Several site tabs may be mounted at once.
  const title_id = `seo-gsc-title${useId()}`;
  const is_connected = site.has_gsc_credential;
  const idle_label = is_connected ? 'seo.seo_gsc_connect.reconnect' : 'seo.seo_gsc_connect.connect';

  // Given to `mutate` rather than to the hook, this callback and the next do not run if the
  // component unmounts before the answer arrives.
  function report_success() {
    const description = describe_message('seo.seo_gsc_connect.connected_description', { name: site.name });
    report({ tone: 'success', title: describe_message('seo.seo_gsc_connect.connected_title'), description });
  }

  function report_failure(error: Error) {
    // The error's message serves as a lookup code. A listed code gets its own text; any other
    // error goes through the general translation of errors.
    const key = GSC_CONNECT_ERROR_KEYS.get(error.message);
    const description = key ? describe_message(key) : error_user_message(error);
    report({ tone: 'error', title: describe_message('seo.seo_gsc_connect.rejected_title'), description });
  }

  return (
    <section data-slot="seo-gsc-connect" aria-labelledby={title_id} className="flex flex-col gap-1">
      <h3 id={title_id} className={SEO_TITLE_CLASSES}>
        {t('seo.seo_gsc_connect.title')}
      </h3>
      <p className={SEO_DESCRIPTION_CLASSES}>{t(description_key(is_desktop, is_admin))}</p>
      <div className={`mt-2 ${SEO_TOOLBAR_CLASSES}`}>
        <span className="text-small text-text-primary">
          {t(is_connected ? 'seo.seo_gsc_connect.status_connected' : 'seo.seo_gsc_connect.status_disconnected')}
        </span>
        <Button
          variant={is_connected ? 'secondary' : 'primary'}
          disabled={!is_admin || !is_desktop || connection.isPending}
          onClick={() =>
            connection.mutate({ site_id: site.id }, { onSuccess: report_success, onError: report_failure })
          }
        >
          {t(connection.isPending ? 'seo.seo_gsc_connect.connecting' : idle_label)}
        </Button>
      </div>
      {toast}
    </section>
  );
}

/**
 * The platform is tested before the role: in a browser, an administrator and a member both read
 * the desktop text. `(true, false)` gives the administrator text.
 */
function description_key(is_desktop: boolean, is_admin: boolean): TextKey {
  if (!is_desktop) return 'seo.seo_gsc_connect.description_desktop';
  return is_admin ? 'seo.seo_gsc_connect.description' : 'seo.seo_gsc_connect.description_admin';
}
