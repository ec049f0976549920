/*
 * Declares the dashboard module: the grid where other modules place their widgets, and the actions
 * and the read for a member's alerts. What it leaves out, such as widgets and parameters, is
 * filled in as empty by `declare_module`.
 */
import { capability_action, journal_action, read_action, request_only } from './declare-actions.ts';
import { declare_module } from './declare-module.ts';

/**
 * Other modules name the slot by its id and version together: the directory's count tiles ask for
 * 'dashboard.grid@1', so raising the version here means changing them as well. The two journal
 * actions carry a table and no capability, since they describe audit entries; marking as read and
 * dismissing carry a capability equal to their code.
 */
export const DASHBOARD_MODULE = declare_module({
  id: 'dashboard',
  icone: 'Gallery',
  resume:
    "La vue d'ensemble du cabinet : les widgets des modules actifs réunis sur un écran, disposés à votre main et retrouvés sur tous vos postes.",
  resume_en:
    'The overview of the firm: the widgets of the active modules on one screen, arranged your way on all your devices.',
  path: '/tableau-de-bord',
  group: 'primary',
  core: true,
  label_key: 'dashboard.module.label',
  labels: { en: 'Dashboard', fr: 'Tableau de bord' },
  version: '1.1.0',
  data_origin: 'own',
  slots_opened: [
    {
      id: 'dashboard.grid',
      version: 1,
      accepts: ['view', 'custom_block', 'stat_tile', 'extension_surface'],
      accepts_firm_layout: true,
      context: [],
      description_key: 'dashboard.slot.grid.description',
    },
  ],
  actions: [
    journal_action('alerts.insert', 'alerts', 'Une alerte est créée pour un membre du cabinet.'),
    journal_action('alerts.update', 'alerts', 'Une alerte est lue ou écartée.'),
    capability_action('alerts.mark_read', 'Marquer comme lue une alerte dont on est le destinataire.'),
    capability_action('alerts.dismiss', 'Écarter une alerte dont on est le destinataire.'),
  ],
  read_actions: [
    read_action(
      'alerts.list',
      'alert',
      request_only(
        'La boîte personnelle est une liste bornée : seuls la pagination et le nombre servi sont journalisés.',
      ),
    ),
  ],
  mcp_tools: ['jur_zelu_alerts_list', 'jur_zelu_alerts_mark_read', 'jur_zelu_alerts_dismiss'],
});
