import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { closed } from '#contract/kit/object-modes.ts';

/** Changes with the shape of the module graph. A page refuses every other version. */
export const CORE_CONTRACT_VERSION = '3.0.0';

export const MODULE_GRAPH_PROCEDURE = define_procedure({
  path: 'resolve_module_graph',
  request: closed(() => ({})),
  response: closed(() => ({
    core_contract: z.literal(CORE_CONTRACT_VERSION),
    modules: z.array(closed({ id: z.string(), is_active: z.boolean(), is_valid: z.literal(true) })),
  })),
});

export const SET_MODULE_ACTIVE_PROCEDURE = define_procedure({
  path: 'set_module_active',
  request: closed(() => ({ p_module: z.string(), p_active: z.boolean() })),
  response: z.record(z.string(), z.boolean()),
});
