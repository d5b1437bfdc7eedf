import type { CloudPage } from './routes.ts';

interface Source<Entry, Found> {
  readonly getPage: (query: object) => Promise<{ readonly body: CloudPage<Entry> }>;
  readonly toFound: (entry: Entry) => readonly Found[];
  /** For the first page. */
  readonly query: object;
  /** So many are enough. */
  readonly wanted?: number;
}

/** For lists whose pages have no numbers: each only names the next one. */
export const followPages = async <Entry, Found>({
  getPage,
  toFound,
  query: first,
  wanted = Infinity,
}: Source<Entry, Found>): Promise<{ readonly found: readonly Found[]; readonly hasMore: boolean }> => {
  const found: Found[] = [];
  for (let query = first; ;) {
    const { values = [], next } = (await getPage(query)).body;
    found.push(...values.flatMap(toFound));
    if (next === undefined || found.length >= wanted) return { found, hasMore: next !== undefined };
    // Only the question is taken from the link: it must not lead to another server.
    query = Object.fromEntries(new URL(next).searchParams);
  }
};
