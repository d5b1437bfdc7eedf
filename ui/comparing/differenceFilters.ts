import { rememberLast } from '../../common/memoize.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison } from '../../compare/visual/comparison.ts';

type Marks = ComparedRow['below'];

interface Filter {
  readonly text: TextKey;
  /** What the rows that it shows are marked with. */
  readonly marks: Marks;
}

export const differenceFilters = {
  all: { text: 'MODEL_COMPARISON_VIEW__SHOW_ALL', marks: [] },
  differences: {
    text: 'MODEL_COMPARISON_VIEW__SHOW_DIFFERENCES',
    marks: ['added', 'deleted', 'modified', 'moved', 'conflicted'],
  },
  conflicts: { text: 'MODEL_COMPARISON_VIEW__SHOW_CONFLICTS', marks: ['conflicted'] },
  additions: { text: 'MODEL_COMPARISON_VIEW__SHOW_ADDITIONS', marks: ['added'] },
  deletions: { text: 'MODEL_COMPARISON_VIEW__SHOW_DELETIONS', marks: ['deleted'] },
  modifications: { text: 'MODEL_COMPARISON_VIEW__SHOW_MODIFICATIONS', marks: ['modified'] },
  moves: { text: 'MODEL_COMPARISON_VIEW__SHOW_MOVES', marks: ['moved'] },
  matches: { text: 'MODEL_COMPARISON_VIEW__SHOW_MATCHES', marks: [] },
} as const satisfies Readonly<Record<string, Filter>>;

export type DifferenceFilter = keyof typeof differenceFilters;

/** What the filters are called where the right side is what a polyglot model makes of the left one. */
export const polyglotFilters = [
  ['all', 'MODEL_COMPARISON_VIEW__SHOW_ALL'],
  ['differences', 'MODEL_COMPARISON_VIEW__SHOW_IMPACTED'],
  ['modifications', 'MODEL_COMPARISON_VIEW__HIGHLIGHT_MODIFICATIONS_IN_VODARAVO'],
  ['additions', 'MODEL_COMPARISON_VIEW__HIGHLIGHT_ADDITIONS_IN_VODARAVO'],
  ['deletions', 'MODEL_COMPARISON_VIEW__HIGHLIGHT_DELETIONS_IN_VODARAVO'],
] as const satisfies readonly (readonly [DifferenceFilter, TextKey])[];

/** The differences that a filter lists. Buttons that decide many at once decide no others. */
export const listDifferences = rememberLast(
  ({ differences }: Comparison, filter: DifferenceFilter): readonly ComparedRow[] => {
    if (filter === 'all') return differences;
    const { marks }: Pick<Filter, 'marks'> = differenceFilters[filter];
    return differences.filter((row) => getMarks(row).some((mark) => marks.includes(mark)));
  },
);

export const getMarks = ({ types, isConflict }: ComparedRow): Marks => (isConflict ? [...types, 'conflicted'] : types);
