import {
  MenuActionRequest,
  MenuActionResponse,
  ObjectMenuActionRequest,
  ObjectMenuActionResponse,
} from '#contract/workspace/journal-and-menu.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';

/** Asks the back end for an action on a view or a thread, and has it journaled. */
export async function object_menu_action(request: ObjectMenuActionRequest): Promise<ObjectMenuActionResponse> {
  const body = ObjectMenuActionRequest.parse(request);
  const operation = body.kind === 'view' ? 'view-menu-action' : body.action_id;
  return ObjectMenuActionResponse.parse(await invoke(`object-menu/${operation}`, body));
}

/** The same for the records of a table; it only allows the action, the screen then carries it out. */
export async function documentation_menu_action(request: MenuActionRequest): Promise<void> {
  MenuActionResponse.parse(await invoke('documents-read/menu-action', MenuActionRequest.parse(request)));
}

async function invoke(operation: string, body: Record<string, unknown>): Promise<unknown> {
  const { data, error } = await backend_client.functions.invoke<unknown>(operation, { body });
  if (error) throw new CapabilityError(await capability_error_from_invoke(error));
  return data;
}
