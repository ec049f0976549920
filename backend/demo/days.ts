/** The date `offset` days from today, as "2026-03-14". */
export function day(offset: number): string {
  const date = new Date();
  date.setDate(date.getDate() + offset);
  return date.toLocaleDateString('sv');
}

/** Like `day`, but a weekend moves to the following Monday. */
export function working_day(offset: number): string {
  const weekday = new Date(`${day(offset)}T12:00`).getDay();
  return day(offset + ({ 6: 2, 0: 1 }[weekday] ?? 0));
}
