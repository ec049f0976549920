import { MCP_TOOL_SET_CALL } from '#contract/firm/installation-and-switches.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

const ACTION = 'set_mcp_tool_actif';

/** Switches a tool for every credential of the firm, and returns its new state. A row means "off". */
export const set_mcp_tool = define_operation({
  ...MCP_TOOL_SET_CALL,
  rights: 'admin',
  action: ACTION,
}).in_steps(async ({ request: { tool_name, actif }, change }) => {
  // The registry validates its entries as it loads, which the start of the back end need not wait for.
  const { MCP_TOOL_REGISTRY } = await import('#renderer/manifest/registries/mcp-tools.ts');
  if (!MCP_TOOL_REGISTRY.some(({ id }) => id === tool_name)) throw refuse('invalid_input', 'Cet outil n’existe pas.');

  return change(async (tx) => {
    if (actif) await tx.run('delete from mcp_tools_desactives where tool_name = $1', [tool_name]);
    else {
      await tx.run(
        `insert into mcp_tools_desactives (company_id, tool_name, desactive_par, desactive_le)
         values ($1, $2, $3, now()) on conflict do nothing`,
        [tx.identity.company_id, tool_name, tx.identity.user_id],
      );
    }
    await journaliser(tx, ACTION, { tool_name, actif }, { id: tx.audit_id });
    return actif;
  });
});
