/** How long what lets somebody in remains valid. The page's texts and docs/server.md repeat the minutes and hours. */
export const LIFETIMES = {
  /** Since its last use. */
  session_days: 30,
  code_minutes: 15,
  invitation_days: 7,
  /** The link through which a member chooses a new password. */
  password_link_hours: 4,
};
