/*
 * Opens the declared connection process in a dialog, prefilled when a site is given, and turns its
 * result into a toast. Failures stay in the dialog as a message held here. A success refreshes the
 * list of sites and passes the answer to a pure function, which picks the outcome from the check's
 * verdict, the reason and the identity of the saved site. Saving and testing are separate: a site
 * can be saved and still be reported with an error tone.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { SeoSiteConnectResponse, type SiteCheckVerdict } from '#contract/seo/sites.ts';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { type Outcome, useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import type { SeoSite } from '../data/site-rows.ts';

/**
 * The `Record` type demands an entry for each verdict, so a verdict added to the contract stops
 * the type check until it has its texts here. `not_configured` has the success tone because
 * nothing was tested and the save itself went through.
 */
const WP_CHECK_OUTCOMES: Record<SiteCheckVerdict, { title: TextKey; description: TextKey; tone: Outcome['tone'] }> = {
  ok: {
    title: 'seo.seo_site_connect_form.check_ok_title',
    description: 'seo.seo_site_connect_form.saved_description_ok',
    tone: 'success',
  },
  invalid_credentials: {
    title: 'seo.seo_site_connect_form.check_invalid_title',
    description: 'seo.seo_site_connect_form.saved_description_invalid_credentials',
    tone: 'error',
  },
  unreachable: {
    title: 'seo.seo_site_connect_form.check_unreachable_title',
    description: 'seo.seo_site_connect_form.saved_description_unreachable',
    tone: 'error',
  },
  not_configured: {
    title: 'seo.seo_site_connect_form.check_not_configured_title',
    description: 'seo.seo_site_connect_form.saved_description_not_configured',
    tone: 'success',
  },
  blocked: {
    title: 'seo.seo_site_connect_form.check_blocked_title',
    description: 'seo.seo_site_connect_form.saved_description_blocked',
    tone: 'error',
  },
};

/** Connects a new site, or updates the connection of the given one. */
export function SeoSiteConnect({ site, role }: { site?: SeoSite; role: FirmRole }) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  // The dialog is mounted only while this is true, so each opening takes its initial values from
  // the current `site` instead of keeping an abandoned draft.
  const [is_open, set_open] = useState(false);
  const [failure, set_failure] = useState<string | null>(null);
  const { report, toast } = useOutcomeToast();
  // When editing, this label also serves as the dialog's title and submit text. For a new site,
  // only the pending label is overridden.
  const label = t(site ? 'seo.seo_site_connect_form.edit' : 'seo.seo_site_connect_form.connect');
  // Does two things in the form: it locks the address, with a reason, and tells the secret field
  // that a password is already stored.
  const has_password = site?.has_wp_credential ?? false;

  // The failure lives outside the dialog and would survive its closing, so it is cleared before
  // the next opening.
  function open_dialog() {
    set_failure(null);
    set_open(true);
  }

  return (
    <div>
      <Button variant="primary" onClick={open_dialog}>
        {label}
      </Button>
      {is_open && (
        <ProcessusConfirmeDeclare
          process_id="seo_site_connect"
          slot="seo-site-connect"
          open
          onOpenChange={set_open}
          context={{ role, stored: site }}
          initial_values={{
            url: site?.url ?? '',
            name: site?.name ?? '',
            wp_username: site?.wp_username ?? '',
            gsc_property: site?.gsc_property ?? '',
          }}
          field_states={{
            url: has_password ? { lockedReason: t('seo.seo_site_connect_form.url_locked') } : {},
            wordpress_secret: { secret_defined: has_password },
          }}
          creation={{
            pending_label: t('seo.seo_site_connect_form.connecting'),
            ...(site && { title: label, submit_label: label }),
          }}
          error={failure}
          onError={(error) => {
            // A conflict's own message says that the value has changed, which the user must know
            // before sending again. Other errors get the generic text, except those that ask for a
            // sign-in.
            const is_changed = error instanceof ValueConflict;
            // For a new sign-in the dialog asks by itself.
            if (asks_sign_in(error)) set_failure(null);
            else set_failure(is_changed ? error.message : t('seo.seo_site_connect_form.error_generic'));
            // Sent again, the form replaces what the site's card now shows.
            if (is_changed) void client.invalidateQueries({ queryKey: keys.seoSites });
          }}
          onSuccess={({ value }) => {
            // Comes before `parse`, which can throw: the save has already happened, so the list is
            // refreshed even if the answer does not have the expected shape.
            void client.invalidateQueries({ queryKey: keys.seoSites });
            set_failure(null);
            // `site` is the row as it was before the edit. Its id is what shows whether the answer
            // concerns the same site.
            report(connection_outcome(SeoSiteConnectResponse.parse(value), site));
          }}
        />
      )}
      {toast}
    </div>
  );
}

/**
 * The order of the cases matters. A reason from the check comes first and keeps the verdict's
 * title and tone; then comes a change of site; then the plain text for the verdict.
 */
function connection_outcome({ site, wp_check, wp_reason }: SeoSiteConnectResponse, edited?: SeoSite): Outcome {
  const { title, description, tone } = WP_CHECK_OUTCOMES[wp_check];
  const values = { name: site.name, series: String(site.serie) };
  if (wp_reason) {
    const reason = describe_message('seo.seo_site_connect_form.saved_description_reason', {
      ...values,
      reason: wp_reason,
    });
    return { tone, title: describe_message(title), description: reason };
  }
  // The back end knows a site by its address.
  if (tone === 'success' && edited && edited.id !== site.site_id) {
    // Reached with `ok` or `not_configured` when, say, site `a` was edited and the answer names
    // site `b`. A failed check keeps its error outcome, since the tone test above excludes it.
    return {
      tone: 'info',
      title: describe_message('seo.seo_site_connect_form.other_site_title'),
      description: describe_message('seo.seo_site_connect_form.other_site_description', values),
    };
  }
  // Without a new password the stored one is kept, and not tested.
  const is_preserved = wp_check === 'not_configured' && site.has_wp_credential;
  // `not_configured` covers two situations. With a stored credential, the text says that it was
  // kept; without one, the table's own description applies.
  const key = is_preserved ? 'seo.seo_site_connect_form.saved_description_preserved' : description;
  return { tone, title: describe_message(title), description: describe_message(key, values) };
}
