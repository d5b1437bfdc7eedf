/**
 * Whether one of the names fits what a person searches. "Data models" finds "data-models", as it does at most providers.
 * Without a search, all names fit.
 */
export const isFoundBy = (search: string | undefined, ...names: readonly string[]): boolean => {
  const typed = search?.trim().toLowerCase() ?? '';
  const wanted = simplify(typed);
  // A search may consist of signs alone.
  if (wanted === '') return names.some((name) => name.toLowerCase().includes(typed));
  return names.some((name) => simplify(name).includes(wanted));
};

const simplify = (name: string): string => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
