import { getText } from '../../config/texts/getText.ts';

/** When something happened, as people say it: "Today, 10:42", "Yesterday", "21 December", "3 March 2024". */
export const formatMoment = (moment: number, now = Date.now()): string => {
  const then = new Date(moment);
  const today = new Date(now);
  const days = Math.round((startOfDay(today) - startOfDay(then)) / 86_400_000);
  if (days === 0) return getText('MOMENT___TODAY', { time: formats.time.format(then) });
  if (days === 1) return getText('MOMENT___YESTERDAY');
  return (then.getFullYear() === today.getFullYear() ? formats.day : formats.date).format(then);
};

/** All of it, for a tooltip: "3 March 2024 at 10:42". */
export const formatWholeMoment = (moment: number): string => formats.whole.format(new Date(moment));

/** A day that may lie ahead: "3 March 2024". */
export const formatDate = (moment: number): string => formats.date.format(new Date(moment));

const startOfDay = (date: Date): number => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

const time = { hour: '2-digit', minute: '2-digit' } as const;
const day = { day: 'numeric', month: 'long' } as const;

/** Made once: it takes longer than to draw the row of a table. */
const formats = {
  time: new Intl.DateTimeFormat('en-GB', time),
  day: new Intl.DateTimeFormat('en-GB', day),
  date: new Intl.DateTimeFormat('en-GB', { ...day, year: 'numeric' }),
  whole: new Intl.DateTimeFormat('en-GB', { ...day, year: 'numeric', ...time }),
};
