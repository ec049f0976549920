/*
 * Shows the tag merge queue with five made-up proposals, one for each status in a fixed list. The
 * proposals go to the queue as props, while a seeded query client, shared by the whole module,
 * answers what its parts read from the cache. The outer component sets up the client, tooltips,
 * toasts and inspector host, and the inner one builds the rows inside that scope.
 */
import { useMemo } from 'react';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { LocalInspectorHost } from '#renderer/core/records/inspector/local-inspector.tsx';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { TagMergeQueue } from '#renderer/modules/classification/tag-merge-queue.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { read_address_state } from '../address-states.ts';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { PAGE_CLASSES } from '../showcase-section.tsx';

/**
 * Pads the number to twelve digits to form a stable id: 3 gives an id that ends in 000000000003.
 * The company takes 0 and the proposals take 1 to 5, so they do not clash.
 */
const fixture_id = (number: number) => `20200000-0000-4000-8000-${String(number).padStart(12, '0')}`;

const COMPANY_ID = fixture_id(0);
const CLIENT = make_seeded_client();
// The proposal's sheet reads which modules are active.
CLIENT.setQueryData(make_query_keys(COMPANY_ID).moduleFlags, {});

const STATUSES = [
  { status: 'proposed', status_reason: null },
  { status: 'approved', status_reason: null },
  { status: 'rejected', status_reason: 'rejected_by_admin' },
  { status: 'stale', status_reason: 'related_merge' },
  { status: 'expired', status_reason: 'expired' },
];

function fixture_proposals(t: Translate) {
  // The position drives the varying values. The approved entry, at index 1, gets number 2,
  // agent-2, 3 source usages and 4 target usages. Only the proposed entry has no decision date,
  // and retain_equivalence is true or null, not false.
  return STATUSES.map(({ status, status_reason }, index) => {
    const number = index + 1;
    const source_label = t('settings.tags_settings.merge_example_source', { number });
    const target_label = t('settings.tags_settings.merge_example_target', { number });
    return {
      id: fixture_id(number),
      company_id: COMPANY_ID,
      source_tag_key: null,
      target_tag_key: null,
      source_label,
      target_label,
      pair: `${source_label} → ${target_label}`,
      mcp_identifier: `agent-${number}`,
      justification: t('settings.tags_settings.merge_example_reason', { number }),
      preview_counts: {},
      source_usages: number + 1,
      target_usages: number + 2,
      source_protected: 1,
      target_protected: 1,
      collisions: 0,
      source_equivalences: 1,
      created_at: '2026-10-26T09:00:00Z',
      expires_at: '2026-11-25T09:00:00Z',
      status,
      status_reason,
      decided_at: status === 'proposed' ? null : '2026-10-26T10:00:00Z',
      retain_equivalence: status === 'approved' || null,
      merge_id: null,
    };
  });
}

export function TagMergeShowcase() {
  return (
    <FixtureScope client={CLIENT} company_id={COMPANY_ID}>
      <Tooltip.Provider>
        <Toast.Provider>
          <section data-showcase="tag-merge" className={PAGE_CLASSES}>
            <div className="h-[560px]">
              <LocalInspectorHost>
                <TagMergeCase />
              </LocalInspectorHost>
            </div>
          </section>
          <Toast.Viewport />
        </Toast.Provider>
      </Tooltip.Provider>
    </FixtureScope>
  );
}

function TagMergeCase() {
  const t = useTranslate();
  // The labels are translated, so the rows are rebuilt when the translate function changes and
  // keep their identity otherwise.
  const rows = useMemo(() => fixture_proposals(t), [t]);
  // The confirmation is modal: it would cover a dialog that the address asks for.
  const other_dialog = read_address_state('ingest_state') ?? read_address_state('settings_dialog');
  return <TagMergeQueue admin fixture_rows={rows} initial_confirmation={other_dialog === undefined} />;
}
