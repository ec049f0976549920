import { translate } from '#renderer/i18n/translate.ts';
import { module_icon_name } from '#renderer/shell/state/icon-names.ts';
import { DOCUMENTATION_MODULE_ID } from '../data/document-tables.ts';

export const DOCUMENTATION_LANDING_TAB = 'documentation:dashboard';

export const DOCUMENTS_TAB = {
  id: 'documentation:documents',
  get title() {
    return translate('documentation.documents_tab.title');
  },
  icon: module_icon_name(DOCUMENTATION_MODULE_ID),
  moduleId: DOCUMENTATION_MODULE_ID,
};
