import { PLATFORM_PROVIDERS_CALL } from '#contract/ai/provider-credentials.ts';
import { define_operation } from '../../http/operation.ts';
import { keyed_providers } from '../../providers/model-settings.ts';

export const platform_providers = define_operation({
  ...PLATFORM_PROVIDERS_CALL,
  rights: 'member',
}).run(async () => ({ providers: keyed_providers() }));
