import { getText } from '../../config/texts/getText.ts';

/** When something happened, as people say it: "Today, 10:42", "Yesterday", "21 December", "3 March 2024". */
export const formatMoment = (moment: number, now = Date.now()): string => {
  const [then, today] = [new Date(moment), new Date(now)];
  const days = Math.round((startOfDay(today) - startOfDay(then)) / 86_400_000);
  const time = then.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  if (days === 0) return getText(undefined, 'MOMENT___TODAY', { time });
  if (days === 1) return getText(undefined, 'MOMENT___YESTERDAY');

  const isThisYear = then.getFullYear() === today.getFullYear();
  return then.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', ...(!isThisYear && { year: 'numeric' }) });
};

const startOfDay = (date: Date): number => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
