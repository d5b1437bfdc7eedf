/** One entry of a list that a person can search: see `SearchMenu.tsx`. */
export interface SearchOption<Kind extends string = string> {
  readonly value: string;
  readonly label: string;
  /** A quieter second text. */
  readonly subLabel?: string;
  /** For lists that have entries of several kinds. */
  readonly kind?: Kind;
  /** Enter chooses the first entry that isn't one: those begin something new. */
  readonly isNew?: boolean;
}

/** The options whose texts hold what was typed, in upper or lower case. */
export const findOptions = <Option extends SearchOption>(
  options: readonly Option[],
  search: string,
): readonly Option[] => {
  const wanted = search.trim().toLowerCase();
  return options.filter(({ label, subLabel = '' }) => `${label}\n${subLabel}`.toLowerCase().includes(wanted));
};
