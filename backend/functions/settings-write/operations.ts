import type { Operation } from '../../http/operation.ts';
import { rename_company } from './company-rename.ts';
import { declare_installation } from './installation-declare.ts';
import { set_mcp_tool } from './mcp-tool-set.ts';

export const SETTINGS_WRITE: Operation[] = [declare_installation, rename_company, set_mcp_tool];
