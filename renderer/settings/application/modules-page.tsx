import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_lock, role_query } from '#renderer/app/clients/auth-identity.ts';
import { CapabilityError, error_user_message } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { is_module_active } from '#renderer/manifest/module-lookups.ts';
import { MODULE_ENTRIES, type ModuleEntry } from '#renderer/manifest/runtime/module-entries.ts';
import { is_core_module, module_flags_query, write_module_active } from '#renderer/manifest/runtime/module-flags.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { SettingToggleRow } from '#renderer/ui/setting-toggle-row.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';

const PRIMARY_MODULES = MODULE_ENTRIES.filter(({ group }) => group === 'primary');

type Failure = { error: Error; module_id: string; asked: boolean };

/** Where an administrator switches the firm's optional modules on and off. */
export function ModulesSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const lock = role_lock(useQuery(role_query(keys)));
  const flags = useQuery(module_flags_query(keys));
  const [failure, set_failure] = useState<Failure | null>(null);
  const is_done = failure && flags.data && is_module_active(flags.data, failure.module_id) === failure.asked;

  return (
    <section data-slot="modules-settings" className="flex flex-col gap-3">
      {flags.isPending && (
        <PendingState label={t('settings.modules_settings.loading')}>
          <Skeleton className="h-16" />
          <Skeleton className="h-16" />
        </PendingState>
      )}
      {flags.isError && (
        <ErrorState
          message={t('settings.modules_settings.load_error')}
          detail={error_user_message(flags.error)}
          retry={() => void flags.refetch()}
        />
      )}
      {flags.isSuccess && (
        <ul className="flex flex-col gap-2">
          {PRIMARY_MODULES.map((module) => (
            <ModuleRow
              key={module.id}
              module={module}
              active={is_module_active(flags.data, module.id)}
              lock={lock}
              onFailureChange={set_failure}
            />
          ))}
        </ul>
      )}
      {failure && !is_done && (
        <InlineAlert tone="error" slot="module-toggle-error">
          <Message value={error_user_message(failure.error)} />
        </InlineAlert>
      )}
      <p className="max-w-(--reading-width) text-small leading-reading text-text-secondary">
        {t('settings.modules_settings.disable_warning')}
      </p>
    </section>
  );
}

type ModuleRowProps = {
  module: ModuleEntry;
  active: boolean;
  /** Why the user may not switch any module. */
  lock: TextKey | null;
  onFailureChange: (failure: Failure | null) => void;
};

function ModuleRow({ module, active, lock, onFailureChange }: ModuleRowProps) {
  const t = useTranslate();
  const client = useQueryClient();
  const { moduleFlags } = useQueryKeys();
  const change = useMutation({
    mutationFn: async (next: boolean) => {
      const result = await write_module_active(module.id, next);
      if (!result.ok) throw new CapabilityError(result.error);
      return result.value;
    },
    onMutate: () => onFailureChange(null),
    onError: (error, asked) => onFailureChange({ error, module_id: module.id, asked }),
    onSuccess: (flags) => {
      client.setQueryData(moduleFlags, flags);
      // Lists of columns, categories or tables may name what the module brings.
      const [company_id] = moduleFlags;
      void client.invalidateQueries({ predicate: ({ queryKey }) => queryKey.includes(company_id) });
    },
  });

  const is_core = is_core_module(module.id);
  const reason_key = is_core ? 'settings.modules_settings.core_locked' : lock;
  const reason = reason_key ? t(reason_key) : undefined;
  return (
    <SettingToggleRow
      dataAttributes={{ 'data-module': module.id, 'data-active': active }}
      icon={module.icon}
      label={module.label}
      description={module.resume}
      badge={is_core && <Badge tone="info">{t('settings.modules_settings.core_badge')}</Badge>}
      ariaLabel={t('settings.modules_settings.toggle_aria', { module: module.label })}
      checked={active}
      disabled={reason !== undefined || change.isPending}
      reason={reason}
      onCheckedChange={(next) => change.mutate(next)}
    />
  );
}
