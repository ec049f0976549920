import { module_label } from '#renderer/manifest/runtime/module-entries.ts';
import { module_icon_name } from '#renderer/shell/state/icon-names.ts';

export const DASHBOARD_MODULE_ID = 'dashboard';
export const DIRECTORY_DASHBOARD_TAB_ID = 'entites:dashboard';

export const TRANSVERSE_DASHBOARD_TAB = {
  id: 'dashboard:transverse',
  get title() {
    return module_label(DASHBOARD_MODULE_ID);
  },
  icon: module_icon_name(DASHBOARD_MODULE_ID),
};
