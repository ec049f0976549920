/** The parts of France whose clocks differ from those in Paris. */
const OVERSEAS = [
  ...['America/Cayenne', 'America/Guadeloupe', 'America/Marigot', 'America/Martinique', 'America/Miquelon'],
  ...['America/St_Barthelemy', 'Indian/Mayotte', 'Indian/Reunion'],
  ...['Pacific/Gambier', 'Pacific/Marquesas', 'Pacific/Noumea', 'Pacific/Tahiti', 'Pacific/Wallis'],
];
const own_zone = new Intl.DateTimeFormat().resolvedOptions().timeZone;

/** Of the machine, where it has one of France: a server often counts in UTC. */
export const FIRM_ZONE = OVERSEAS.includes(own_zone) ? own_zone : 'Europe/Paris';

/** SQL: the firm's day. The database counts in UTC. */
export const TODAY = `(now() at time zone '${FIRM_ZONE}')::date`;
