import type { ListPage, PagedList } from '../../../common/git/providers.ts';

/** For lists that a provider doesn't search by name. Without a search, everything is found. */
export const isFoundBy = (search: string | undefined, ...names: readonly string[]): boolean => {
  const wanted = search?.trim().toLowerCase() ?? '';
  return names.some((name) => name.toLowerCase().includes(wanted));
};

interface Pages<Entry, Page extends ListPage> {
  readonly page: Page;
  readonly searchName: string | undefined;
  /** With what is found on it. */
  readonly getPage: (page: Page) => Promise<{ readonly found: readonly Entry[]; readonly next: Page | undefined }>;
}

/** Goes through such a list until there is something to show, and in a search until that is enough for a start. */
export const searchPages = async <Entry, Page extends ListPage>({
  page,
  searchName,
  getPage,
}: Pages<Entry, Page>): Promise<PagedList<Entry>> => {
  const list: Entry[] = [];
  for (let wanted = page; ;) {
    const { found, next } = await getPage(wanted);
    list.push(...found);
    if (next === undefined) return { list, paginationData: {} };
    if (list.length >= (searchName ? enough : 1)) return { list, paginationData: { nextPage: next } };
    wanted = next;
  }
};

const enough = 20;
