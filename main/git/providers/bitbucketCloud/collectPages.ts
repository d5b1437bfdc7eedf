import { findNextPage, toPageQuery } from './api.ts';
import type { CloudPage } from './routes.ts';

interface Source<Entry, Found> {
  readonly getPage: (query: object) => Promise<{ readonly body: CloudPage<Entry> }>;
  readonly toFound: (entry: Entry) => readonly Found[];
  /** The query for the first page. */
  readonly query: object;
  /** Stop after so many entries. */
  readonly wanted?: number;
}

/** Reads all pages of a list, or enough for the wanted number. `next` is the query for the rest. */
export const collectPages = async <Entry, Found>({
  getPage,
  toFound,
  query: first,
  wanted = Infinity,
}: Source<Entry, Found>): Promise<{ readonly found: readonly Found[]; readonly next?: string | undefined }> => {
  const found: Found[] = [];
  for (let query = first; ;) {
    const { body } = await getPage(query);
    found.push(...(body.values ?? []).flatMap(toFound));
    const next = findNextPage(body);
    if (next === undefined || found.length >= wanted) return { found, next };
    query = toPageQuery(next, first);
  }
};
