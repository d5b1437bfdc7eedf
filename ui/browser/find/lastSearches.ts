import { inTime } from '../../../common/breathe.ts';
import type { RowList } from '../rows/rowList.ts';
import type { RowReader } from '../rows/rowTexts.ts';
import { searchInSlices, type Findings, type Search } from './search.ts';

/** What is searched, and for what. */
export type Searched = readonly [list: RowList, reader: RowReader, search: Search];

interface ShownSearch {
  readonly searched: Searched;
  /** Nothing while there is nothing to look for. */
  readonly findings: Findings | undefined;
  /** The findings are those from before the last edits, since the tree takes long to search. */
  readonly isBehind: boolean;
}

/** How many milliseconds an edit may wait for the search that is open: about as long as a picture is shown. */
const patience = 16;

/** The last search and the one before, since an undo goes back to that. */
let lastSearches: readonly ShownSearch[] = [];

/**
 * Searches the tree. Where that takes long after an edit, what was found before it is shown until `rememberFindings`
 * brings what is found now.
 */
export const searchForWindow = (...searched: Searched): ShownSearch => {
  const known = lastSearches.find((each) => isSame(each.searched, searched));
  if (known) return known === lastSearches[0] ? known : remember(known);

  const [, reader, search] = searched;
  const before = lastSearches.find(
    (each) => each.findings && isSameSearch(each.searched[2], search) && each.searched[1].model.id === reader.model.id,
  );
  const done = inTime(searchInSlices(...searched), before ? patience : Infinity);
  if (before && !done) return remember({ ...before, searched, isBehind: true });
  return remember({ searched, findings: done?.result, isBehind: false });
};

export const rememberFindings = (searched: Searched, findings: Findings | undefined): void => {
  remember({ searched, findings, isBehind: false });
};

const remember = (latest: ShownSearch): ShownSearch => {
  lastSearches = [latest, ...lastSearches.filter(({ searched }) => !isSame(searched, latest.searched))].slice(0, 2);
  return latest;
};

const isSame = (one: Searched, other: Searched): boolean =>
  one[0] === other[0] && one[1] === other[1] && isSameSearch(one[2], other[2]);

const isSameSearch = (one: Search, other: Search): boolean =>
  one === other || Object.entries(one).every(([key, value]) => value === other[key as keyof Search]);
