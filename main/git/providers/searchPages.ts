import type { ListPage, PagedList } from '../../../common/git/providers.ts';

interface Pages<Entry, Page extends ListPage> {
  readonly page: Page;
  readonly searchName: string | undefined;
  /** Returns the matching entries of a page. */
  readonly getPage: (page: Page) => Promise<{ readonly found: readonly Entry[]; readonly next: Page | undefined }>;
}

/** Reads pages until there is an entry to show, or in a search, enough of them for a start. */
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
